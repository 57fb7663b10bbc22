// Lists texts of the shop without a translation, and translations with placeholders that the app doesn't fill in:
// `npm run texts`. Fails if there are any. The error messages of the demo back end are checked, too, because the shop
// also translates those. The script finds only texts that are written out in the code. Keys that are put together from
// pieces, and texts that are passed on in variables, have to be checked by hand.
import {
  AST,
  BindingPipe,
  Binary,
  CombinedRecursiveAstVisitor,
  Conditional,
  LiteralPrimitive,
} from '@angular/compiler';
import { ParenthesizedExpression, TmplAstElement, parseTemplate } from '@angular/compiler';
import { readFileSync, readdirSync } from 'node:fs';
import ts from 'typescript';

const found = new Map<string, Set<string>>();
const addText = (text: string, file: string) => {
  if (text.trim()) found.set(text, (found.get(text) ?? new Set()).add(file.replace('src/app/', '')));
};

class Translated extends CombinedRecursiveAstVisitor {
  constructor(private readonly file: string) {
    super();
  }

  override visitPipe(pipe: BindingPipe): void {
    if (pipe.name === 'translate') this.collectTexts(pipe.exp);
    if (pipe.name === 'retailerText') pipe.args.forEach(each => this.collectTexts(each));
    super.visitPipe(pipe, undefined);
  }

  override visitElement(element: TmplAstElement): void {
    const attributeText = (name: string) => element.attributes.find(each => each.name === name)?.value;
    // The label of an icon button, which is translated, too.
    if (attributeText('icon')) addText(attributeText('label') ?? '', this.file);
    super.visitElement(element);
  }

  /** Collects the texts that an expression may return. */
  private collectTexts(expression: AST): void {
    if (expression instanceof ParenthesizedExpression) this.collectTexts(expression.expression);
    if (expression instanceof LiteralPrimitive && typeof expression.value === 'string')
      addText(expression.value, this.file);
    if (expression instanceof Conditional)
      [expression.trueExp, expression.falseExp].forEach(each => this.collectTexts(each));
    if (expression instanceof Binary && ['||', '??'].includes(expression.operation)) {
      [expression.left, expression.right].forEach(each => this.collectTexts(each));
    }
  }
}

const collectFromTemplate = (text: string, file: string) =>
  parseTemplate(text, file).nodes.forEach(node => new Translated(file).visit(node));

/** Functions that translate their arguments, and fields whose texts are translated. */
const CALLS = /^(translate|getTextByLangAndReplaceParams|alert|confirm|setLiveAlert)$/;
const FIELDS = /^(title|content|buttonText|ok|cancel|label|placeholder|message)$/;

function collectFromCode(node: ts.Node, file: string, isText = false): void {
  if (ts.isStringLiteralLike(node) && isText) return addText(node.text, file);
  // A record with the text in each language isn't translated again.
  if (ts.isVariableDeclaration(node) && node.type?.getText().startsWith('Record<Culture,')) return;
  if (ts.isPropertyAssignment(node)) {
    const name = node.name.getText();
    if (name === 'template' && ts.isStringLiteralLike(node.initializer))
      return collectFromTemplate(node.initializer.text, file);
    return collectFromCode(node.initializer, file, FIELDS.test(name));
  }
  if (ts.isConditionalExpression(node)) {
    collectFromCode(node.condition, file);
    return [node.whenTrue, node.whenFalse].forEach(each => collectFromCode(each, file, isText));
  }
  if (ts.isCallExpression(node)) {
    const name = node.expression.getText().split('.').at(-1)!;
    collectFromCode(node.expression, file);
    return node.arguments.forEach(each => collectFromCode(each, file, CALLS.test(name)));
  }
  const isTitle =
    ts.isBinaryExpression(node) &&
    node.operatorToken.kind === ts.SyntaxKind.EqualsToken &&
    /\.title$/.test(node.left.getText());
  const passesOn = ts.isBinaryExpression(node) && /^(\|\||\?\?)$/.test(node.operatorToken.getText());
  ts.forEachChild(node, each => collectFromCode(each, file, isTitle || (isText && passesOn)));
}

for (const name of readdirSync('src/app', { recursive: true, encoding: 'utf8' })) {
  const file = `src/app/${name}`;
  if (!/\.(ts|html)$/.test(file)) continue;
  const text = readFileSync(file, 'utf8');
  if (file.endsWith('.html')) collectFromTemplate(text, file);
  else if (!file.endsWith('.spec.ts'))
    collectFromCode(ts.createSourceFile(file, text, ts.ScriptTarget.Latest, true), file);
}

/** An error message that the shop never shows. */
const UNSAID = 'Branch not found';

/** Collects the error messages of the demo back end. Leaves out messages of a single word, because they are codes. */
function collectErrorMessages(node: ts.Node, file: string): void {
  if (ts.isPropertyAssignment(node) && /^(error|msg|message)$/.test(node.name.getText())) {
    const texts = ts.isConditionalExpression(node.initializer)
      ? [node.initializer.whenTrue, node.initializer.whenFalse]
      : [node.initializer];
    texts
      .filter(ts.isStringLiteralLike)
      .forEach(({ text }) => text.includes(' ') && text !== UNSAID && addText(text, file));
  }
  ts.forEachChild(node, each => collectErrorMessages(each, file));
}

for (const name of readdirSync('demo')) {
  const file = `demo/${name}`;
  if (!/(?<!\.spec)\.ts$/.test(file)) continue;
  collectErrorMessages(ts.createSourceFile(file, readFileSync(file, 'utf8'), ts.ScriptTarget.Latest, true), file);
}

const readTranslations = (culture: string): Record<string, string> =>
  JSON.parse(readFileSync(`src/app/translations/${culture}.json`, 'utf8')).translations;
const tables = Object.fromEntries(
  ['en', 'he', 'es', 'ru', 'fr', 'ar'].map(culture => [culture, readTranslations(culture)]),
);
const later = readTranslations('later-en');
Object.assign(tables['en'], later, readTranslations('refusals-en'));

/** Returns the placeholders and HTML tags in a text, except for "{cart}", which is filled in only in English. */
const placeholdersIn = (text: string) =>
  (text.match(/\{\{.*?\}\}|\{[^{}]*\}|<[^<>]+>|XXX-XXXXXX/g) ?? []).filter(slot => !/^\{cart\}$/i.test(slot));

for (const [text, files] of [...found].sort()) {
  const key = text.toLowerCase();
  const reportIfAny = (fault: string, cultures: string[]) => {
    if (!cultures.length) return;
    console.log(`${JSON.stringify(text)}  ${fault} ${cultures.join(' ')}  ${[...files].join(' ')}`);
    process.exitCode = 1;
  };
  // An English text is its own key, so it needs no translation. Only identifiers need an English text.
  const isPhrase = !/^[a-z\d]+([_-][a-z\d]*)+$/.test(text);
  const cultures = Object.keys(tables);
  reportIfAny(
    'is missing in',
    cultures.filter(culture => !(key in tables[culture]) && !(culture === 'en' && isPhrase)),
  );
  // The bars and the home screen appear before later-en.json is loaded, so their texts would change at that moment.
  const early = [...files].filter(file => /^(bars|catalog\/home)\//.test(file));
  reportIfAny('is in later-en.json, but is needed before that is loaded, by', key in later ? early : []);
  // The English text may contain placeholders that aren't in its key.
  const filled = text + (tables['en'][key] ?? '');
  reportIfAny(
    'has placeholders that the app doesn’t fill in, in',
    cultures.filter(
      culture => isPhrase && placeholdersIn(tables[culture][key] ?? '').some(slot => !filled.includes(slot)),
    ),
  );
}
