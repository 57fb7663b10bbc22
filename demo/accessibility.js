// Stands in for an accessibility service: a button in a lower corner opens a bar for larger text and more contrast.
(() => {
  const texts = nl_lang === 'he' ? ['נגישות', 'טקסט', 'ניגודיות'] : ['Accessibility', 'Text', 'Contrast'];
  const [name, size, contrast] = texts;
  document.body.insertAdjacentHTML(
    'beforeend',
    `<div id="NagishLiTag">
      <style>
        #NagishLiBar { position: fixed; bottom: 8px; z-index: 9; background: #1a3d7c; color: #fff }
        #NagishLiBarStrip { padding: 10px; cursor: pointer }
        #NagishLiBarStrip:not(.open) + #NagishLiMenus, .dropdown-menu:not(.show) { display: none }
        #NagishLiMenus { padding: 8px 16px }
      </style>
      <div id="NagishLiBar">
        <div id="NagishLiBarStrip"><span id="NagishLiLogo">♿ ${name}</span></div>
        <ul id="NagishLiMenus">
          <li class="dropdown" alt="${size}">
            <a class="dropdown-toggle"><span class="dropdown-title">${size}</span></a>
            <div class="dropdown-menu"><a id="NLZoomIn">A+</a> <a id="NLZoomOut">A-</a></div>
          </li>
          <li class="dropdown">
            <a class="dropdown-toggle"><span class="dropdown-title">${contrast}</span></a>
            <div class="dropdown-menu">◐</div>
          </li>
        </ul>
      </div>
    </div>`,
  );
  const find = selector => document.querySelector(selector);
  find('#NagishLiBarStrip').onclick = ({ currentTarget }) => currentTarget.classList.toggle('open');
  for (const entry of document.querySelectorAll('#NagishLiMenus .dropdown')) {
    entry.onclick = () => entry.querySelector('.dropdown-menu').classList.toggle('show');
  }
  let zoom = 1;
  const scale = step => event => {
    event.stopPropagation();
    document.body.style.zoom = zoom += step;
  };
  find('#NLZoomIn').onclick = scale(0.1);
  find('#NLZoomOut').onclick = scale(-0.1);
  window.moveNagishLi = position => {
    Object.assign(find('#NagishLiBar').style, {
      left: 'auto',
      right: 'auto',
      [position === 'BR' ? 'right' : 'left']: 0,
    });
  };
  window.moveNagishLi(nl_pos.toUpperCase());
  window.$NagishLi = {};
})();
