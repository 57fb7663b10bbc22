/**
 * Appends the check digit by which scanners notice reading errors. Returns a card number that contains letters as it
 * is.
 */
export function withCheckDigit(card: string): string {
  const sum = [...card].reverse().reduce((sum, digit, at) => sum + Number(digit) * (at % 2 ? 1 : 3), 0);
  return Number.isNaN(sum) ? card : `${card}${(10 - (sum % 10)) % 10}`;
}
