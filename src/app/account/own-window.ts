/** A form's text with links: they open a window of their own, so that what is typed beside them stays. */
export const inOwnWindow = (markup: string): string => markup.replace(/<a\s/gi, '<a target="_blank" ');
