import { readFileSync } from 'node:fs';

const { icons, aliases } = JSON.parse(readFileSync('node_modules/@iconify-json/material-symbols/icons.json', 'utf8'));

/** A Material symbol's drawing: the outlined form, or the filled one for "-fill". */
export function material(name) {
  const base = name.replace(/-fill$/, '');
  const names = base === name ? [`${base}-outline-rounded`, `${base}-rounded`] : [`${base}-rounded`];
  const found = names.map(each => icons[each] ?? icons[aliases?.[each]?.parent]).find(Boolean);
  if (!found) throw new Error(`There is no Material symbol "${name}"`);
  return found.body.replaceAll(' fill="currentColor"', '');
}
