import { Injectable } from '@angular/core';

const MOST = 100;

/** Loads pictures before they are shown. Remembers the last hundred, so that it doesn't load them twice. */
@Injectable({ providedIn: 'root' })
export class QvImagesLoader {
  /** The newest picture is the last entry. Each promise resolves with whether the picture was loaded. */
  private readonly pictures = new Map<string, Promise<boolean>>();

  load(url: string): Promise<boolean> {
    let loaded = this.pictures.get(url);
    if (!loaded) {
      const picture = new Image();
      loaded = new Promise(resolve => {
        picture.onload = () => resolve(true);
        picture.onerror = () => {
          // Allows another try, because the network may have failed only for a moment.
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
