/**
 * Gives TypeScript callers the signature of the JavaScript function in material.mjs, which throws
 * for unknown names.
 */
export function drawMaterialSymbol(name: string): string;
