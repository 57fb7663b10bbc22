// Stands in for a social network's script: draws the buttons that share a page.
const SIGN =
  'M17 22q-1.25 0-2.125-.875T14 19q0-.15.075-.7L7.05 14.2q-.4.375-.925.588T5 15q-1.25 0-2.125-.875T2 12t.875-2.125T5 9q.6 0 1.125.213t.925.587l7.025-4.1q-.05-.175-.062-.337T14 5q0-1.25.875-2.125T17 2t2.125.875T20 5t-.875 2.125T17 8q-.6 0-1.125-.213T14.95 7.2l-7.025 4.1q.05.175.063.338T8 12t-.012.363t-.063.337l7.025 4.1q.4-.375.925-.587T17 16q1.25 0 2.125.875T20 19t-.875 2.125T17 22';

window.FB = {
  XFBML: {
    parse(root) {
      const words = { he: 'שיתוף', es: 'Compartir', fr: 'Partager', ru: 'Поделиться', ar: 'مشاركة' };
      const word = words[document.documentElement.lang] ?? 'Share';
      for (const place of root.querySelectorAll('.fb-share-button')) {
        const link = Object.assign(document.createElement('a'), { target: '_blank' });
        link.innerHTML = `<svg aria-hidden="true" width="20" height="20" viewBox="0 0 24 24" fill="currentcolor"><path d="${SIGN}"/></svg>${word}`;
        link.href = `mailto:?body=${encodeURIComponent(place.dataset.href)}`;
        link.style =
          'display: flex; gap: 8px; align-items: center; padding: 10px 12px; color: var(--theme-ink); font-weight: 600; text-decoration: none';
        place.replaceChildren(link);
      }
    },
  },
};
