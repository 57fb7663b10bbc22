// Draws the buttons that share a page, as a social network's script would.
window.FB = {
  XFBML: {
    parse(root) {
      const words = { he: 'שיתוף', es: 'Compartir', fr: 'Partager', ru: 'Поделиться', ar: 'مشاركة' };
      const textContent = words[document.documentElement.lang] ?? 'Share';
      for (const place of root.querySelectorAll('.fb-share-button')) {
        const link = Object.assign(document.createElement('a'), { target: '_blank', textContent });
        link.href = `mailto:?body=${encodeURIComponent(place.dataset.href)}`;
        link.style =
          'display: block; padding: 10px 12px; color: var(--theme-ink); font-weight: 600; text-decoration: none';
        place.replaceChildren(link);
      }
    },
  },
};
