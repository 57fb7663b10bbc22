/** Where the pictures lie. The host becomes the one that the app asked. */
export const HOST = 'http://demo.host';
export const PICTURES = `${HOST}/pictures`;
