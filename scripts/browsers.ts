// Lists what the app calls of the browser that the oldest browsers of package.json's "browserslist" lack, and where:
// the build translates syntax for them, but no functions. A call that minds for itself (`element.showPopover?.()`) is
// fine.
import compat, { type CompatStatement, type Identifier } from '@mdn/browser-compat-data' with { type: 'json' };
import { readFileSync } from 'node:fs';
import ts from 'typescript';

const { browserslist } = JSON.parse(readFileSync('package.json', 'utf8')) as { browserslist: string[] };
const oldest = browserslist
  .map(entry => entry.split(' >= '))
  .map(([name, version]) => ({ name: name === 'ios_saf' ? 'safari_ios' : name, version: parseFloat(version) }))
  // On a desk it lacks what only a touched screen needs, and has the rest as soon as on phones.
  .filter(({ name }) => name !== 'safari') as { name: 'chrome'; version: number }[];

const { fileNames, options } = ts.parseJsonConfigFileContent(
  ts.readConfigFile('tsconfig.app.json', ts.sys.readFile).config,
  ts.sys,
  '.',
);
const program = ts.createProgram(fileNames, options);
const checker = program.getTypeChecker();

/** Since when the browsers know what a declaration of TypeScript's own libraries stands for. */
function compatOf(declaration: ts.Declaration, name: string): CompatStatement | undefined {
  const { parent } = declaration;
  const isStatic = ts.isTypeLiteralNode(parent) && ts.isVariableDeclaration(parent.parent);
  const owner = ts.isInterfaceDeclaration(parent) ? parent.name : isStatic && parent.parent.name;
  const all = { ...compat.api, ...compat.javascript.builtins } as Record<string, Identifier | undefined>;
  if (!owner) return all[name]?.__compat;
  const type = all[owner.getText().replace(/Constructor$/, '')];
  return (type?.[`${name}_static`] ?? type?.[name])?.__compat;
}

function lacks({ support }: CompatStatement): string[] {
  return oldest
    .filter(({ name, version }) => {
      const known = [support[name] ?? []].flat().map(({ version_added: since }) => since && since.replace('≤', ''));
      return known.length && !known.some(since => since && parseFloat(since) <= version);
    })
    .map(({ name, version }) => `${name} ${version}`);
}

/** The name that is called there, unless the call minds for itself. */
function calledBy(node: ts.Node): ts.Node | undefined {
  if (!ts.isNewExpression(node) && !(ts.isCallExpression(node) && !node.questionDotToken)) return undefined;
  return ts.isPropertyAccessExpression(node.expression) ? node.expression.name : node.expression;
}

function visit(node: ts.Node): void {
  const called = calledBy(node);
  const declaration = called && checker.getSymbolAtLocation(called)?.declarations?.[0];
  if (declaration && program.isSourceFileDefaultLibrary(declaration.getSourceFile())) {
    const statement = compatOf(declaration, called.getText());
    const browsers = statement ? lacks(statement) : [];
    if (browsers.length) {
      console.error(`${node.getSourceFile().fileName}: ${called.getText()} isn't there in ${browsers.join(', ')}`);
      process.exitCode = 1;
    }
  }
  ts.forEachChild(node, visit);
}

program
  .getSourceFiles()
  .filter(({ fileName }) => /(^|\/)src\//.test(fileName) && !fileName.includes('node_modules'))
  .forEach(visit);
