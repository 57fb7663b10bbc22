import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { buildSync } from 'esbuild';
import { Linter } from 'eslint';

const PUT_OFF = 'put-off-00000000.js';

/** What does nothing by itself, and comes out the same whenever it runs. */
const CAN_WAIT = {
  ArrayExpression: ({ elements }) => elements.every(canWait),
  ArrowFunctionExpression: () => true,
  CallExpression: ({ callee, arguments: given }) => !given.length && makesClass(callee.body?.body),
  ClassExpression: ({ superClass, body }) => canWait(superClass) && body.body.every(canWait),
  // A statement whose value nobody reads, such as a library's `LIST.concat(OTHERS)`.
  ExpressionStatement: ({ expression }) => canWait(expression) || expression.callee?.property?.name === 'concat',
  FunctionDeclaration: () => true,
  FunctionExpression: () => true,
  Identifier: ({ isFixed }) => isFixed,
  Literal: () => true,
  // By their names, constants.
  MemberExpression: ({ object, property }) => canWait(object) && /^[A-Z][A-Z_\d]+$/.test(property.name),
  MethodDefinition: ({ computed }) => !computed,
  ObjectExpression: ({ properties }) => properties.every(({ computed, value }) => !computed && value && canWait(value)),
  // In fields such as "ɵcmp" the framework describes a class to itself.
  PropertyDefinition: ({ computed, key, static: isOfClass, value }) =>
    !computed && (!isOfClass || /^ɵ/.test(key.name) || canWait(value)),
  TemplateLiteral: ({ expressions }) => !expressions.length,
  UnaryExpression: ({ operator, argument }) => operator !== 'delete' && canWait(argument),
  VariableDeclarator: ({ id, init }) => id.type === 'Identifier' && canWait(init),
};
const canWait = node => !node || !!CAN_WAIT[node.type]?.(node);

/** As compilers write it: `{ class A {…} return A; }`, or `{ function A() {…} return A.prototype.b = …, A; }`. */
function makesClass([made, end] = []) {
  if (!/^(Class|Function)Declaration$/.test(made?.type) || end?.type !== 'ReturnStatement') return false;
  const isOwn = ({ object, name }) => (object ? isOwn(object) : name === made.id.name);
  const parts = end.argument.expressions ?? [end.argument];
  return parts.every(each => isOwn(each.left ?? each) && canWait(each.right));
}

/**
 * Takes out of the main script what only others use, such as a function of the framework that no early screen calls:
 * the builder moves whole files only. They share it in a script of its own, which `stats` then names, too.
 */
export function putOff({ outputs }) {
  const read = name => readFileSync(`dist/shop/${name}`, 'utf8');
  const write = (name, text) => writeFileSync(`dist/shop/${name}`, text);
  const main = Object.keys(outputs).find(file => outputs[file].entryPoint === 'src/main.ts');
  const { kept, moved, exported } = divide(read(main));
  const isMoved = ([, name]) => moved.names.has(name);
  const own = exported.filter(isMoved);
  const others = exported.filter(each => !isMoved(each));

  // What the moved ones need of the main script is exported there, if it wasn't before.
  const needed = [...kept.names].filter(name => moved.needs.has(name));
  const added = needed.filter(name => !others.some(([, local]) => local === name));
  others.push(...added.map((name, at) => [`$${at}`, name]));
  const imported = others.filter(([, local]) => needed.includes(local));

  const list = names => names.map(([name, local]) => `${local} as ${name}`).join();
  write(main, `${kept.text}export{${list(others)}};`);
  const imports = imported.map(([name, local]) => `${name} as ${local}`).join();
  write(PUT_OFF, `import{${imports}}from"./${main}";${moved.text}export{${list(own)}};`);

  const isOwn = entry => own.some(([name]) => name === entry.split(' ')[0]);
  const ofMain = new RegExp(`import\\{([^}]+)\\}from"\\./${main}"`);
  outputs[PUT_OFF] = { imports: [{ path: main, kind: 'import-statement' }] };
  for (const file of readdirSync('dist/shop').filter(name => name.endsWith('.js'))) {
    const script = read(file);
    const entries = script.match(ofMain)?.[1].split(',') ?? [];
    if (file === PUT_OFF || !entries.some(isOwn)) continue;
    const rest = entries.filter(each => !isOwn(each));
    const divided = `import{${entries.filter(isOwn)}}from"./${PUT_OFF}";import{${rest}}from"./${main}"`;
    write(
      file,
      script.replace(ofMain, () => divided),
    );
    outputs[file].imports.push({ path: PUT_OFF, kind: 'import-statement' });
  }
  checkImports(`dist/shop/${main}`);
}

/** Fails where a script takes from another what that doesn't have, as it would in the browser. */
function checkImports(main) {
  const logOverride = { 'import-is-undefined': 'error' };
  buildSync({ entryPoints: [main], bundle: true, format: 'esm', write: false, logLevel: 'error', logOverride });
  // What those take is only known once they run.
  const whole = new RegExp(`import\\(.\\./${basename(main)}`);
  const isOpen = name => name.endsWith('.js') && whole.test(readFileSync(`dist/shop/${name}`, 'utf8'));
  const open = readdirSync('dist/shop').filter(isOpen);
  if (open.length) throw new Error(`${open} may miss what was taken out of the main script, which they import whole`);
}

/** What a script itself needs, and the rest, in their order. */
function divide(text) {
  const linter = new Linter();
  linter.verify(text, {});
  const { ast, scopeManager } = linter.getSourceCode();
  const isExport = ({ type }) => type.startsWith('Export');
  const exported = ast.body
    .filter(isExport)
    .flatMap(({ specifiers }) => specifiers.map(({ local, exported }) => [exported.name, local.name]));

  const pieces = ast.body
    .filter(node => !isExport(node))
    .flatMap(node =>
      node.type === 'VariableDeclaration' ? node.declarations.map(each => [each, node.kind]) : [[node]],
    )
    .map(([node, kind = '']) => ({
      node,
      text: `${kind} ${text.slice(...node.range)};\n`,
      names: [],
      needs: new Set(),
    }));
  const pieceAt = ({ range }) => pieces.findLast(({ node }) => node.range[0] <= range[0] && range[0] < node.range[1]);
  for (const { name, defs, references } of scopeManager.scopes.find(({ type }) => type === 'module').variables) {
    const owner = pieceAt(defs[0].name);
    owner.names.push(name);
    for (const reference of references) {
      const user = pieceAt(reference.identifier);
      reference.identifier.isFixed = references.every(each => each.init || !each.isWrite());
      user?.needs.add(owner);
      // No script can change another's variable.
      if (reference.isWrite()) owner.needs.add(user);
    }
  }

  const withNeeds = (some, all = new Set()) => {
    for (const piece of some) if (!all.has(piece)) withNeeds(piece.needs, all.add(piece));
    return all;
  };
  const own = withNeeds(pieces.filter(({ node }) => !canWait(node)));
  const shared = withNeeds(pieces.filter(({ names }) => exported.some(([, local]) => names.includes(local))));
  const put = part => ({
    text: part.map(each => each.text).join(''),
    names: new Set(part.flatMap(({ names }) => names)),
    needs: new Set(part.flatMap(({ needs }) => [...needs].flatMap(({ names }) => names))),
  });
  return {
    kept: put(pieces.filter(piece => own.has(piece))),
    moved: put(pieces.filter(piece => shared.has(piece) && !own.has(piece))),
    exported,
  };
}
