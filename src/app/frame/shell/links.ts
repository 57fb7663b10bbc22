/** Whether a link with this target opens in the window of its page, not in a new one. */
export const staysInWindow = (target?: string | null): boolean => /^(_self|_parent|_top)?$/i.test(target ?? '');

/**
 * Makes the phone app open links in a browser if they ask for a new window: those with the target "_system" in the
 * phone's own browser, and all others in the in-app browser. The attribute `shell-target` overrides `target`.
 * `showInside` gets each of these links first. It returns true if it has opened the link within the app, and no browser
 * opens then.
 */
export function openLinksOutside(
  showInside: (link: HTMLAnchorElement | HTMLAreaElement, event: Event) => boolean,
): void {
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest<HTMLAnchorElement | HTMLAreaElement>('a, area');
    const target = link?.getAttribute('shell-target') || link?.getAttribute('target');
    if (!link?.getAttribute('href') || staysInWindow(target)) return;
    event.preventDefault();
    // The scheme of the phone app's page may be "app:". Links such as "//maker.example" mustn't get it.
    link.href = link.getAttribute('href')!.replace(/^\/\//, 'https://');
    // No browser can open links such as "mailto:", and on Android, the in-app browser can't show PDF files. So leave both
    // to the phone.
    const isForPhone = target === '_system' || !link.href.startsWith('http') || link.href.includes('.pdf');
    if (!showInside(link, event)) window.open(link.href, isForPhone ? '_system' : '_blank');
  });
}
