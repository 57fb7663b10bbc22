/*
 * Checks that the heading gets the focus after a rendering, and that a call after the screen is
 * destroyed does nothing.
 */
import { Component, Injector, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { focusHeading } from './focus-heading';

@Component({ template: '<h2>Thank you</h2>' })
class Screen {
  readonly injector = inject(Injector);
}

it('focusHeading() moves the focus to the heading of the screen', () => {
  const fixture = TestBed.createComponent(Screen);
  const { injector } = fixture.componentInstance;
  const element = fixture.nativeElement as HTMLElement;
  // An element outside the document can't take the focus.
  document.body.append(element);
  focusHeading(injector, element);
  // Runs the callback that waits for the next rendering.
  TestBed.tick();
  expect(document.activeElement?.textContent).toBe('Thank you');
  fixture.destroy();
  expect(() => focusHeading(injector, element)).not.toThrow();
});
