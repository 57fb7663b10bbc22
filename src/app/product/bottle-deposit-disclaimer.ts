/** Opens or closes the explanation of a price's bottle deposit; only one is open, until the next tap. */
export function showBottleDepositDisclaimer(event: Event, productId: number | string): void {
  event.preventDefault();
  event.stopPropagation();
  for (const disclaimer of document.querySelectorAll('.bottle-deposit-disclaimer')) {
    const isWanted = disclaimer.id === `bottle_disclaimer_${productId}`;
    disclaimer.classList.toggle('active', isWanted && !disclaimer.classList.contains('active'));
  }
  document.addEventListener('click', closeElsewhere, { capture: true, once: true });
}

/** Its own button closes it by itself. */
function closeElsewhere({ target }: Event): void {
  if ((target as Element).closest('.bottle-deposit-disclaimer.active > button')) return;
  // A screen may show the product twice.
  for (const open of document.querySelectorAll('.bottle-deposit-disclaimer.active')) open.classList.remove('active');
}
