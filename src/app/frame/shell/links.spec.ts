import { openLinksOutside } from './links';

it('the phone app opens links to other sites outside the app', () => {
  const opened: string[] = [];
  vi.spyOn(window, 'open').mockImplementation((url, target) => (opened.push(`${url} ${target}`), null));
  openLinksOutside(({ href }) => href.startsWith('https://shop.example/'));
  document.body.innerHTML = `
    <a href="https://a.example/" target="_blank"></a>
    <area href="https://b.example/" target="_blank" shell-target="_system">
    <a href="mailto:c@d.example" target="_blank"></a>
    <a href="https://d.example/terms.pdf" target="_blank"></a>
    <a href="https://shop.example/terms" target="_blank"></a>
    <a href="//e.example/" target="new"></a>
    <a href="https://f.example/" target="_self"></a>
    <a href="#c"></a>
    <a target="_blank"></a>`;
  const followed = [...document.querySelectorAll('a, area')].map(link =>
    link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })),
  );
  expect(opened).toEqual([
    'https://a.example/ _blank',
    'https://b.example/ _system',
    'mailto:c@d.example _system',
    'https://d.example/terms.pdf _system',
    'https://e.example/ _blank',
  ]);
  expect(followed).toEqual([false, false, false, false, false, false, true, true, true]);
});
