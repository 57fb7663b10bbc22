import { quietly } from '../../frame/quietly';
import type { ViewerSettings } from './settings';

type Numbering = Pick<
  ViewerSettings,
  | 'rows'
  | 'columns'
  | 'imagesPattern'
  | 'imagesNumbering'
  | 'imagesNumberingUpDown'
  | 'opositeDirection'
  | 'opositeDirectionUpDown'
>;

/** Returns the file names of all pictures, row by row. */
export function frameNames(settings: Numbering): string[] {
  const { rows, columns, imagesPattern, opositeDirection, opositeDirectionUpDown } = settings;
  const names: string[] = [];
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const across = (opositeDirection ? columns - 1 - column : column) + settings.imagesNumbering;
      const down = (opositeDirectionUpDown ? rows - 1 - row : row) + settings.imagesNumberingUpDown;
      let name = imagesPattern.replace('%ROW', `${down}`).replace('%COL', `${across}`);
      for (const digits of [1, 2, 3]) {
        name = name
          .replace(`%${'R'.repeat(digits)}%`, `${down}`.padStart(digits, '0'))
          .replace(`%${'C'.repeat(digits)}%`, `${across}`.padStart(digits, '0'));
      }
      names.push(name);
    }
  }
  return names;
}

/** Setting this URL as the `src` of a picture cancels the request of the picture. */
const NOTHING = 'data:,';

/** Whether the picture has arrived, at least in part. False if it has failed to load. */
export const isLoaded = (picture?: HTMLImageElement): picture is HTMLImageElement => !!picture?.naturalWidth;

/** Loads the pictures of a folder and decodes them in advance, so that the product turns smoothly. */
export class View360Loader {
  readonly images: HTMLImageElement[] = [];
  private readonly done: Promise<void>[] = [];
  private isAbandoned = false;

  constructor(
    private readonly directory: string,
    private readonly sources: string[],
  ) {}

  /** Loads one picture. The promise also resolves if this fails. */
  load(index: number): Promise<void> {
    return (this.done[index] ??= this.loadAndDecode(index));
  }

  /** Loads all pictures. After each one, calls `progress` with the percentage that has been loaded or has failed. */
  async loadAll(progress: (percent: number) => void): Promise<void> {
    let count = 0;
    const loadAndReport = async (_: string, index: number) => {
      await this.load(index);
      if (!this.isAbandoned) progress(Math.ceil((++count / this.sources.length) * 100));
    };
    await Promise.all(this.sources.map(loadAndReport));
  }

  /** Cancels the requests in progress, and releases all pictures. */
  cancelAndRelease(): void {
    this.isAbandoned = true;
    for (const image of this.images.splice(0)) if (image && !image.complete) image.src = NOTHING;
  }

  private async loadAndDecode(index: number): Promise<void> {
    const image = (this.images[index] = new Image());
    image.src = `${this.directory.replace(/\/$/, '')}/${this.sources[index]}`;
    // If a picture fails to load, the viewer shows nothing for that side of the product.
    await quietly(image.decode());
  }
}
