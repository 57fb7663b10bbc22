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

/** The file names of all pictures, row by row. */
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

/** Ends a request. Browsers keep pictures that have lost their address instead. */
const NOTHING = 'data:,';

/** A picture that can be drawn. */
export const isLoaded = (picture?: HTMLImageElement): picture is HTMLImageElement => !!picture?.naturalWidth;

/** Fetches the pictures of a folder and decodes them, so that none has to be while the product turns. */
export class View360Loader {
  readonly images: HTMLImageElement[] = [];
  private readonly done: Promise<void>[] = [];
  private isAbandoned = false;

  constructor(
    private readonly directory: string,
    private readonly sources: string[],
  ) {}

  /** Settles once the picture is there, or can't be had. */
  load(index: number): Promise<void> {
    return (this.done[index] ??= this.fetch(index));
  }

  /** Fetches them all; tells after each how many per cent have settled. */
  async loadAll(progress: (percent: number) => void): Promise<void> {
    let count = 0;
    const each = async (_: string, index: number) => {
      await this.load(index);
      if (!this.isAbandoned) progress(Math.ceil((++count / this.sources.length) * 100));
    };
    await Promise.all(this.sources.map(each));
  }

  /** Stops what is still coming and lets go of the rest. */
  abandon(): void {
    this.isAbandoned = true;
    for (const image of this.images.splice(0)) if (image && !image.complete) image.src = NOTHING;
  }

  private async fetch(index: number): Promise<void> {
    const image = (this.images[index] = new Image());
    image.src = `${this.directory.replace(/\/$/, '')}/${this.sources[index]}`;
    // What can't be had leaves a gap in the turn.
    await quietly(image.decode());
  }
}
