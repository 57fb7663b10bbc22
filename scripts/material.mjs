import { readFileSync } from 'node:fs';

const { icons, aliases } = JSON.parse(readFileSync('node_modules/@iconify-json/material-symbols/icons.json', 'utf8'));

/**
 * Returns the drawing of a Material symbol: the filled form if the name ends with "-fill", or else the outlined one.
 */
export function drawMaterialSymbol(name) {
  const base = name.replace(/-fill$/, '');
  const names = base === name ? [`${base}-outline-rounded`, `${base}-rounded`] : [`${base}-rounded`];
  const found = names.map(each => icons[each] ?? icons[aliases?.[each]?.parent]).find(Boolean);
  if (!found) throw new Error(`There is no Material symbol "${name}"`);
  return found.body.replaceAll(' fill="currentColor"', '');
}
