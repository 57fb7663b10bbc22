import { defaultThemeConfig, palette, qvBuildCss } from './theme';

const fill = (template: string) => {
  const style = document.createElement('style');
  qvBuildCss(template, defaultThemeConfig, style);
  return style.textContent;
};

describe('theme', () => {
  it.each([
    ['"{{color}}"', '#8AC754'],
    ['"{{color-#000000-87}}"', '#78ad49'],
    ['"{{color-#000000-60}}"', '#527732'],
    ['"{{color-#ffffff-3}}"', '#fbfdf9'],
    ['"{{color-#ffffff-45}}"', '#cae5b2'],
    ['"{{color-ffffff-70}}"', '#add787'],
    [`'"{{color-20}}'"`, 'rgba(138,199,84,0.2)'],
    ['a: "{{color}}"; b: "{{color}}"', 'a: #8AC754; b: #8AC754'],
    ['"{{lightFont}}"', defaultThemeConfig.lightFont],
  ])('in a style sheet, %s becomes %s', (template, css) => expect(fill(template)).toBe(css));

  it('palette() returns fourteen shades of a colour, from nearly white to the colour itself', () => {
    const shades = palette('#8AC754');
    expect(Object.keys(shades)).toHaveLength(14);
    expect(shades).toMatchObject({ 50: '#f3f9ed', 500: '#b8dd98', 900: '#8ac754', A200: shades[400] });
  });
});
