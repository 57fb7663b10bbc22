// Draws the buttons that share a page, as a social network's script would.
window.FB = {
  XFBML: {
    parse(root) {
      for (const place of root.querySelectorAll('.fb-share-button')) {
        const link = Object.assign(document.createElement('a'), { target: '_blank', textContent: 'Share' });
        link.href = `mailto:?body=${encodeURIComponent(place.dataset.href)}`;
        link.style = 'padding: 4px 12px; border-radius: 4px; background: #1a66c2; color: #fff; font-size: 14px';
        place.replaceChildren(link);
      }
    },
  },
};
