/** Takes away the start page's picture of the shop, or a part of it. It stays until there is something to see. */
export const uncover = (part = ''): void => document.querySelector(`#placeholder ${part}`)?.remove();
