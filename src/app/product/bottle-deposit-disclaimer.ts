/**
 * Opens or closes the explanation of the bottle deposit in a product's price, and closes those of other products. A tap
 * elsewhere closes it, too.
 */
export function showBottleDepositDisclaimer(event: Event, productId: number | string): void {
  event.preventDefault();
  event.stopPropagation();
  for (const disclaimer of document.querySelectorAll('.bottle-deposit-disclaimer')) {
    const isWanted = disclaimer.id === `bottle_disclaimer_${productId}`;
    disclaimer.classList.toggle('active', isWanted && !disclaimer.classList.contains('active'));
  }
  // The product may be right below the screen's header.
  document.querySelector('.bottle-deposit-disclaimer.active .bubble')?.scrollIntoView({ block: 'nearest' });
  document.addEventListener('click', closeUnlessOwnButton, { capture: true, once: true });
}

/** Ignores taps on the explanation's own button, because `showBottleDepositDisclaimer` handles them. */
function closeUnlessOwnButton({ target }: Event): void {
  if ((target as Element).closest('.bottle-deposit-disclaimer.active > button')) return;
  // Closes all explanations, because the same product may be on the screen twice.
  for (const open of document.querySelectorAll('.bottle-deposit-disclaimer.active')) open.classList.remove('active');
}
