import { NAVIGATION_SETTINGS, NavigationSettings, VIEWER_SETTINGS, ViewerSettings } from './settings';

export interface Preset {
  config: Partial<ViewerSettings>;
  navigation: Partial<NavigationSettings>;
}

/** These may be numbers, too. */
const COUNTED = ['loadFullSizeImagesOnZoom', 'playBtnMode', 'btnWidth', 'btnHeight'];

/** What there are settings for, of the kind that they take: the file may hold anything. */
function known<T extends object>(defaults: T, given: unknown): Partial<T> {
  const isKnown = ([key, value]: [string, unknown]) =>
    value !== null &&
    ((Object.hasOwn(defaults, key) && typeof value === typeof defaults[key as keyof T]) ||
      (COUNTED.includes(key) && typeof value === 'number'));
  return Object.fromEntries(Object.entries(given ?? {}).filter(isKnown)) as Partial<T>;
}

/**
 * No screen calls it so far: a viewer whose settings lie beside its pictures would.
 * Reads the settings of a viewer from a file beside its pictures, which lie in the folder of the product.
 */
export async function loadPreset(preset: string, product: string, basepath?: string): Promise<Preset | undefined> {
  const pathOf = (name: string) => (basepath ? `${basepath}/${name}` : name);
  try {
    const answer = await fetch(pathOf(preset));
    if (!answer.ok) throw new Error(answer.statusText);
    const { v360config, v360navigation } = await answer.json();
    return {
      config: { loaderShow: true, ...known(VIEWER_SETTINGS, v360config), imagesDirectory: pathOf(product) },
      navigation: known(NAVIGATION_SETTINGS, v360navigation),
    };
  } catch {
    console.error('View360: Load preset failed.');
    return undefined;
  }
}
