/** Opens or closes the explanation of a price's bottle deposit; only one is open. */
export function showBottleDepositDisclaimer(event: Event, productId: number | string): void {
  event.preventDefault();
  event.stopPropagation();
  for (const disclaimer of document.querySelectorAll('.bottle-deposit-disclaimer')) {
    const isWanted = disclaimer.id === `bottle_disclaimer_${productId}`;
    disclaimer.classList.toggle('active', isWanted && !disclaimer.classList.contains('active'));
  }
}
