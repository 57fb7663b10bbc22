/**
 * Links that ask for a window of their own get one from the phone app's shell, which opens them in its browser or in
 * the phone's: "_blank" or "_system" as `shell-target`, else as `target`. These browsers can't open what is in the app,
 * so `showInside` gets every address first and answers whether it has shown it.
 */
export function openLinksOutside(showInside: (url: string) => boolean): void {
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest('a');
    const target = link?.getAttribute('shell-target') || link?.target;
    if (!link?.getAttribute('href') || (target !== '_blank' && target !== '_system')) return;
    event.preventDefault();
    if (!showInside(link.href)) window.open(link.href, target);
  });
}
