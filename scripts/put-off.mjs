import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { Linter } from 'eslint';

const PUT_OFF = 'put-off-00000000.js';

/** What does nothing by itself, and comes out the same whenever it runs. */
const CAN_WAIT = {
  ArrayExpression: ({ elements }) => elements.every(canWait),
  ArrowFunctionExpression: () => true,
  // A class, as the compiler writes it.
  CallExpression: ({ callee, arguments: given }) =>
    !given.length && callee.type === 'ArrowFunctionExpression' && callee.body.body?.[0]?.type === 'ClassDeclaration',
  FunctionDeclaration: () => true,
  FunctionExpression: () => true,
  Literal: () => true,
  ObjectExpression: ({ properties }) => properties.every(({ value }) => canWait(value)),
  TemplateLiteral: ({ expressions }) => !expressions.length,
  VariableDeclarator: ({ id, init }) => id.type === 'Identifier' && canWait(init),
};
const canWait = node => !node || !!CAN_WAIT[node.type]?.(node);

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
}

/** What a script itself needs, and the rest, in their order. */
function divide(text) {
  const linter = new Linter();
  linter.verify(text, {});
  const { ast, scopeManager } = linter.getSourceCode();
  const isExport = ({ type }) => type === 'ExportNamedDeclaration';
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
      user?.needs.add(owner);
      // No script can change another's variable.
      if (reference.isWrite()) owner.needs.add(user);
    }
  }

  const needed = new Set();
  const need = piece => {
    if (needed.has(piece)) return;
    needed.add(piece);
    piece.needs.forEach(need);
  };
  pieces.filter(({ node }) => !canWait(node)).forEach(need);
  const put = part => ({
    text: part.map(each => each.text).join(''),
    names: new Set(part.flatMap(({ names }) => names)),
    needs: new Set(part.flatMap(({ needs }) => [...needs].flatMap(({ names }) => names))),
  });
  return {
    kept: put(pieces.filter(piece => needed.has(piece))),
    moved: put(pieces.filter(piece => !needed.has(piece))),
    exported,
  };
}
