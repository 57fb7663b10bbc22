/**
 * Makes links open outside the phone app if their `shell-target` or, without that, their `target` is "_blank" or
 * "_system". "_blank" means the browser of the phone app's shell, and "_system" that of the phone. These browsers can't
 * open pages within the app. So `showInside` gets each URL first, and returns true if it has opened the page within the
 * app.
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
