import { NAVIGATION_SETTINGS, NavigationSettings, VIEWER_SETTINGS, ViewerSettings } from './settings';

export interface Preset {
  config: Partial<ViewerSettings>;
  navigation: Partial<NavigationSettings>;
}

/** Settings that may be numbers, although their default value isn't one. */
const COUNTED = ['loadFullSizeImagesOnZoom', 'playBtnMode', 'btnWidth', 'btnHeight'];

/** Returns only the known settings with values of the right type. The file with `given` may contain anything. */
function pickKnownSettings<T extends object>(defaults: T, given: unknown): Partial<T> {
  const isKnown = ([key, value]: [string, unknown]) =>
    value !== null &&
    ((Object.hasOwn(defaults, key) && typeof value === typeof defaults[key as keyof T]) ||
      (COUNTED.includes(key) && typeof value === 'number'));
  return Object.fromEntries(Object.entries(given ?? {}).filter(isKnown)) as Partial<T>;
}

/**
 * Loads a viewer's settings from the file `preset`. The pictures are in the folder `product`. Both paths begin at
 * `basepath`, if it is given. Returns undefined if the file can't be loaded. No screen uses this yet.
 */
export async function loadPreset(preset: string, product: string, basepath?: string): Promise<Preset | undefined> {
  const pathOf = (name: string) => (basepath ? `${basepath}/${name}` : name);
  try {
    const answer = await fetch(pathOf(preset));
    if (!answer.ok) throw new Error(answer.statusText);
    const { v360config, v360navigation } = await answer.json();
    return {
      config: { loaderShow: true, ...pickKnownSettings(VIEWER_SETTINGS, v360config), imagesDirectory: pathOf(product) },
      navigation: pickKnownSettings(NAVIGATION_SETTINGS, v360navigation),
    };
  } catch {
    console.error('View360: Load preset failed.');
    return undefined;
  }
}
