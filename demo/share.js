// Draws the buttons that share a page, as a social network's script would.
window.FB = {
  XFBML: {
    parse(root) {
      for (const place of root.querySelectorAll('.fb-share-button')) {
        const link = Object.assign(document.createElement('a'), { target: '_blank', textContent: 'Share' });
        link.href = `mailto:?body=${encodeURIComponent(place.dataset.href)}`;
        link.style =
          'display: block; padding: 10px 12px; color: var(--theme-ink); font-weight: 600; text-decoration: none';
        place.replaceChildren(link);
      }
    },
  },
};
