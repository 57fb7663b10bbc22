/**
 * Links that ask for a window of their own get one from the phone app's shell, which opens them in its browser or in
 * the phone's: "_blank" or "_system" as `shell-target`, else as `target`.
 */
export function openLinksOutside(): void {
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest('a');
    const target = link?.getAttribute('shell-target') || link?.target;
    if (!link?.getAttribute('href') || (target !== '_blank' && target !== '_system')) return;
    event.preventDefault();
    window.open(link.href, target);
  });
}
