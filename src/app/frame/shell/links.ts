/**
 * Makes the phone app open links in a browser if they have the target "_blank" (the in-app browser) or "_system" (the
 * phone's own browser). The attribute `shell-target` overrides `target`. `showInside` gets each of these URLs first. It
 * returns true if it has opened the URL within the app, and no browser opens then.
 */
export function openLinksOutside(showInside: (url: string) => boolean): void {
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest<HTMLAnchorElement | HTMLAreaElement>('a, area');
    const target = link?.getAttribute('shell-target') || link?.target;
    if (!link?.getAttribute('href') || (target !== '_blank' && target !== '_system')) return;
    event.preventDefault();
    // No browser can open links such as "mailto:", so leave them to the phone.
    if (!showInside(link.href)) window.open(link.href, /^http/.test(link.href) ? target : '_system');
  });
}
