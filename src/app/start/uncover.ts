/** Takes away the start page's picture of the shop, which stays until there is something to see. */
export const uncover = (): void => document.getElementById('placeholder')?.remove();
