/*
 * Drives CodeBoxes through a small host component that binds a code of four digits and collects
 * what `complete` emits. Each test calls open(), then types or pastes with synthetic events and
 * checks three things together: the bound code, the text in the boxes and the emitted codes. The
 * focus is part of the behaviour under test, so several tests read document.activeElement.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CodeBoxes } from './code-boxes';

@Component({
  imports: [CodeBoxes],
  template: '<code-boxes [length]="4" [(code)]="code" (complete)="whole.push($event)" />',
})
class Host {
  code = '';
  whole: string[] = [];
}

function open() {
  const fixture = TestBed.createComponent(Host);
  // An element can take the focus only while it is in the document, so the fixture has to be
  // attached before the boxes are used.
  document.body.append(fixture.nativeElement);
  fixture.autoDetectChanges();
  const boxes = [...(fixture.nativeElement as HTMLElement).querySelectorAll('input')];
  // Sets the whole text of a box and then fires `input`, so a text of several characters imitates
  // a keyboard that puts them all into one box.
  const enter = (place: number, text: string) => {
    boxes[place].focus();
    boxes[place].value = text;
    boxes[place].dispatchEvent(new Event('input'));
  };
  const paste = (text: string) => {
    const event = new Event('paste', { cancelable: true });
    boxes[0].dispatchEvent(Object.assign(event, { clipboardData: { getData: () => text } }));
  };
  const shown = () => boxes.map(({ value }) => value).join('|');
  return { host: fixture.componentInstance, fixture, boxes, enter, paste, shown };
}

describe('entering a code with one box for each digit', () => {
  it('moves the focus to the next box after each digit', async () => {
    const { host, boxes, enter, shown } = open();
    enter(0, '1');
    enter(1, 'x');
    expect(document.activeElement).toBe(boxes[1]);
    enter(1, '2');
    expect(document.activeElement).toBe(boxes[2]);
    boxes[2].dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace' }));
    expect(document.activeElement).toBe(boxes[1]);
    // Box 1 holds 2 and now reads 27. The old digit isn't at the end, so the last one wins and the
    // code becomes 17.
    enter(1, '27');
    expect([host.code, shown(), host.whole]).toEqual(['17', '1|7||', []]);
  });

  it('begins in the first empty box, even if the shopper taps another one', () => {
    const { host, boxes } = open();
    boxes[3].focus();
    for (const digit of '1234') {
      const box = document.activeElement as HTMLInputElement;
      box.value = digit;
      box.dispatchEvent(new Event('input'));
    }
    expect(host.code).toBe('1234');
    boxes[1].focus();
    expect(document.activeElement).toBe(boxes[1]);
  });

  it('accepts a pasted code only if it has as many digits as there are boxes', () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const { host, enter, paste, shown } = open();
    paste('12345');
    expect([host.code, shown(), host.whole]).toEqual(['', '|||', []]);
    expect(error.mock.calls.flat().join()).not.toContain('12345');
    paste(' 12 34\n');
    expect([host.code, shown(), host.whole]).toEqual(['1234', '1|2|3|4', ['1234']]);
    // More than two digits in one box count as a whole code, so this takes the same path as a
    // paste and emits again.
    enter(0, '9876');
    expect([host.code, shown(), host.whole]).toEqual(['9876', '9|8|7|6', ['1234', '9876']]);
    error.mockRestore();
  });

  it('starts again in the first box after the app has removed the code', async () => {
    const { host, fixture, boxes, paste, shown } = open();
    paste('1234');
    host.code = '';
    // `code` is a plain field and not a signal, so the fixture must be told to check the host
    // again. Only then does the empty code reach the boxes.
    fixture.changeDetectorRef.markForCheck();
    await fixture.whenStable();
    expect(shown()).toBe('|||');
    expect(document.activeElement).toBe(boxes[0]);
  });
});
