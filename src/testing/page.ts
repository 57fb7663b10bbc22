import { TestBed } from '@angular/core/testing';

/**
 * Records the event listeners that the app adds to the window from now on. Returns a function that closes the page: it
 * removes these listeners, all timers and all services.
 */
export function trackPage(): () => void {
  const listening = vi.spyOn(globalThis, 'addEventListener');
  return () => {
    dispatchEvent(new Event('pagehide'));
    vi.clearAllTimers();
    for (const [name, listener] of listening.mock.calls) removeEventListener(name, listener as EventListener);
    listening.mockClear();
    TestBed.resetTestingModule();
  };
}
