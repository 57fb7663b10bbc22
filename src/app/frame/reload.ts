import { Injectable } from '@angular/core';

/** Starts the app afresh, with or without what the device keeps. */
@Injectable({ providedIn: 'root' })
export class Reload {
  reload(): void {
    location.reload();
  }

  /** Empties local storage, login included. */
  clearLocalStorage(): void {
    localStorage.clear();
  }
}
