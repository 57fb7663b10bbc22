/** Whether the text is a complete CVV, which has three or four digits. */
export const isCvv = (cvv?: string): boolean => /^\d{3,4}$/.test(cvv ?? '');
