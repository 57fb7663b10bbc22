/** Returns both texts by their language ids: 1 Hebrew, 2 English. */
export const texts = (english: string, hebrew: string) => ({ 1: hebrew, 2: english });
