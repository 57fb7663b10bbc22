/**
 * Appends the check digit, with which scanners detect reading errors. If the card number contains letters, returns it
 * unchanged.
 */
export function withCheckDigit(card: string): string {
  const sum = [...card].reverse().reduce((sum, digit, at) => sum + Number(digit) * (at % 2 ? 1 : 3), 0);
  return Number.isNaN(sum) ? card : `${card}${(10 - (sum % 10)) % 10}`;
}
