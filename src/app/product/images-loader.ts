import { Injectable } from '@angular/core';

const MOST = 100;

/** Loads pictures ahead of being shown, each once among the last hundred. */
@Injectable({ providedIn: 'root' })
export class QvImagesLoader {
  /** Newest last; settles with whether the picture could be had. */
  private readonly pictures = new Map<string, Promise<boolean>>();

  load(url: string): Promise<boolean> {
    let loaded = this.pictures.get(url);
    if (!loaded) {
      const picture = new Image();
      loaded = new Promise(resolve => {
        picture.onload = () => resolve(true);
        picture.onerror = () => {
          // The line may have been lost for a moment.
          this.pictures.delete(url);
          resolve(false);
        };
      });
      picture.src = url;
      this.pictures.set(url, loaded);
      if (this.pictures.size > MOST) this.pictures.delete(this.pictures.keys().next().value!);
    }
    return loaded;
  }
}
