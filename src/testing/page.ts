import { TestBed } from '@angular/core/testing';

/** Watches what the app listens for from now on. Answers what closes the app, whatever it is doing: nothing of it goes on. */
export function openPage(): () => void {
  const listening = vi.spyOn(globalThis, 'addEventListener');
  return () => {
    dispatchEvent(new Event('pagehide'));
    vi.clearAllTimers();
    for (const [name, listener] of listening.mock.calls) removeEventListener(name, listener as EventListener);
    listening.mockClear();
    TestBed.resetTestingModule();
  };
}
