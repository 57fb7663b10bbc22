// Lists functions and classes of the browser that the app uses, but that the oldest browsers in package.json's
// "browserslist" lack: the build translates new syntax, but adds no missing functions. Optional calls
// (`element.showPopover?.()`) are allowed. In styles, only selectors are checked: a browser ignores a whole rule if it
// doesn't know the selector, but only a single declaration or at-rule otherwise.
import compat, { type CompatStatement, type Identifier } from '@mdn/browser-compat-data' with { type: 'json' };
import { readFileSync, readdirSync } from 'node:fs';
import ts from 'typescript';

const { browserslist } = JSON.parse(readFileSync('package.json', 'utf8')) as { browserslist: string[] };
const oldest = browserslist
  .map(entry => entry.split(' >= '))
  .map(([name, version]) => ({ name: name === 'ios_saf' ? 'safari_ios' : name, version: parseFloat(version) }))
  // Leaves out Safari for computers. It has new features as early as Safari for phones, except for those that only
  // touch screens need.
  .filter(({ name }) => name !== 'safari') as { name: 'chrome'; version: number }[];

const { fileNames, options } = ts.parseJsonConfigFileContent(
  ts.readConfigFile('tsconfig.app.json', ts.sys.readFile).config,
  ts.sys,
  '.',
);
const program = ts.createProgram(fileNames, options);
const checker = program.getTypeChecker();

/** Returns the compatibility data for a declaration from TypeScript's own libraries. */
function compatOf(declaration: ts.Declaration, name: string): CompatStatement | undefined {
  const { parent } = declaration;
  const isStatic = ts.isTypeLiteralNode(parent) && ts.isVariableDeclaration(parent.parent);
  const owner = ts.isInterfaceDeclaration(parent) ? parent.name : isStatic && parent.parent.name;
  const all = { ...compat.api, ...compat.javascript.builtins } as Record<string, Identifier | undefined>;
  if (!owner) return all[name]?.__compat;
  const type = all[owner.getText().replace(/Constructor$/, '')];
  return (type?.[`${name}_static`] ?? type?.[name])?.__compat;
}

function browsersWithout({ support }: CompatStatement): string[] {
  return oldest
    .filter(({ name, version }) => {
      const known = [support[name] ?? []].flat().map(({ version_added: since }) => since && since.replace('≤', ''));
      return known.length && !known.some(since => since && parseFloat(since) <= version);
    })
    .map(({ name, version }) => `${name} ${version}`);
}

function reportIfUnsupported(file: string, name: string, statement: CompatStatement | undefined): void {
  const browsers = statement ? browsersWithout(statement) : [];
  if (!browsers.length) return;
  console.error(`${file}: ${name} isn't supported by ${browsers.join(', ')}`);
  process.exitCode = 1;
}

/** Returns the name of the function or class that a node calls, or undefined if the call is optional. */
function nameOfCallee(node: ts.Node): ts.Node | undefined {
  if (!ts.isNewExpression(node) && !(ts.isCallExpression(node) && !node.questionDotToken)) return undefined;
  return ts.isPropertyAccessExpression(node.expression) ? node.expression.name : node.expression;
}

function checkCalls(node: ts.Node): void {
  const called = nameOfCallee(node);
  const declaration = called && checker.getSymbolAtLocation(called)?.declarations?.[0];
  if (declaration && program.isSourceFileDefaultLibrary(declaration.getSourceFile())) {
    const name = called.getText();
    reportIfUnsupported(node.getSourceFile().fileName, name, compatOf(declaration, name));
  }
  ts.forEachChild(node, checkCalls);
}

program
  .getSourceFiles()
  .filter(({ fileName }) => /(^|\/)src\//.test(fileName) && !fileName.includes('node_modules'))
  .forEach(checkCalls);

/** Angular replaces this selector when it compiles the styles. */
const TRANSLATED = ':host-context';

for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
  const file = `src/${name}`;
  if (!/\.(scss|ts|html)$/.test(file)) continue;
  const text = readFileSync(file, 'utf8');
  const styles = file.endsWith('.scss')
    ? [text]
    : (text.match(/(?<=styles: )(`[^`]*`|'[^']*')|<style>[^]*?<\/style>/g) ?? []);
  // Finds pseudo-classes and pseudo-elements, such as ":has". The colon of a declaration doesn't match, because a space
  // follows it.
  const selectors = new Set(styles.flatMap(style => style.match(/::?[a-z][a-z-]*/g) ?? []));
  selectors.delete(TRANSLATED);
  for (const selector of selectors)
    reportIfUnsupported(file, selector, compat.css.selectors[selector.replace(/^:+/, '')]?.__compat);
}
