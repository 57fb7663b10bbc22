import { Injectable } from '@angular/core';

/** What the device keeps. */
@Injectable({ providedIn: 'root' })
export class LocalStorage {
  /** The stored value, parsed when it is JSON; null when there is none. */
  getItem<T = unknown>(key: string): T | null {
    const text = localStorage.getItem(key);
    try {
      return JSON.parse(text!) as T;
    } catch {
      return text as T;
    }
  }

  /** Stores a text; a record goes in as JSON text. */
  setItem(key: string, value: string | number | boolean): void {
    localStorage.setItem(key, String(value));
  }
}
