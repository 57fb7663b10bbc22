import { TEMPLATE } from './template';

/** A retailer's theme: its main colour, as "#" and six digits, and two lists of fonts. */
export interface ThemeConfig {
  color: string;
  lightFont: string;
  regularFont: string;
}

export const defaultThemeConfig: ThemeConfig = {
  color: '#8AC754',
  lightFont: `'OpenSansLight', 'Arial', 'Verdana', 'Sans-serif'`,
  regularFont: `'Open Sans Hebrew', 'OpenSansRegular', 'Arial', 'Verdana', 'Sans-serif'`,
};

/** The theme of this build's retailer. */
const tempConfig: ThemeConfig = { ...defaultThemeConfig };
const { siteMainColor } = qv.mobileData;
if (siteMainColor) tempConfig.color = '#' + siteMainColor;

const WEIGHTS = {
  50: 10,
  100: 20,
  200: 30,
  300: 40,
  400: 50,
  500: 60,
  600: 70,
  700: 80,
  800: 90,
  900: 100,
  A100: 25,
  A200: 50,
  A400: 75,
  A700: 95,
};

/** Returns shades of a colour, from nearly white to the colour itself. */
export const palette = (color: string): Record<keyof typeof WEIGHTS, string> =>
  Object.fromEntries(
    Object.entries(WEIGHTS).map(([shade, weight]) => [shade, mixColors(color, 'ffffff', weight)]),
  ) as never;

/** Adds the theme's colours and fonts to the page. Has to be called before the first screen is drawn. */
export function installTheme(config = tempConfig): void {
  const shades = Object.entries(palette(config.color)).map(([shade, color]) => `--shade-${shade}: ${color};`);
  qvBuildCss(`${TEMPLATE} :root { ${shades.join(' ')} }`, config, document.getElementById('theme_css')!);
}

/**
 * Fills the placeholders of a style template, and adds the result to a style element. "{{color}}" becomes the value of
 * `color`, "{{color-#000000-87}}" a mix of 87% of it with 13% black, and "{{color-20}}" the colour at 20% opacity.
 * Quotes around a placeholder are removed.
 */
export function qvBuildCss(template: string, values: object, style: HTMLElement): void {
  const fields = values as Record<string, string>;
  const placeholder = /'?"?\{\{([a-z\d]+)(?:-([a-z\d#]+))?(?:-(\d+))?\}\}'?"?/gi;
  style.append(
    template.replace(placeholder, (_, name: string, second?: string, weight?: string) => {
      const value = fields[name];
      if (!second) return value;
      return weight ? mixColors(value, second, +weight) : `rgba(${rgbChannels(value)},${+second / 100})`;
    }),
  );
}

/** Mixes `weight` percent of the first colour with the second one. */
function mixColors(color: string, other: string, weight: number): string {
  const others = rgbChannels(other);
  const mixed = rgbChannels(color).map((value, i) => Math.floor(others[i] + (weight / 100) * (value - others[i])));
  return '#' + mixed.map(value => value.toString(16).padStart(2, '0')).join('');
}

const rgbChannels = (color: string): number[] => color.match(/[\da-f]{2}/gi)!.map(digits => parseInt(digits, 16));
