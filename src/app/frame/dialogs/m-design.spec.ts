import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, provideUIRouter } from '@uirouter/angular';
import { Events } from '../events';
import { Root } from '../root';
import { DialogOptions } from './options';
import { MDesign } from './m-design';
import { OpenDialog } from './open-dialog';
import { QvDialog } from './qv-dialog/qv-dialog';

@Component({ template: 'a dialog' })
class Plain {}

@Component({ template: '<button (click)="dialog.hide(true)">OK</button>' })
class Question {
  protected readonly dialog = inject(OpenDialog);
}

@Component({ template: '' })
class Screen {}

const load = async () => Plain;
const count = () => document.querySelectorAll('[role$=dialog]').length;
/** Waits until this many dialogs are visible. */
const shown = (expected: number) => vi.waitFor(() => expect(count()).toBe(expected));
const told = (...expected: string[]) => vi.waitFor(() => expect(heard).toEqual(expected));

let design: MDesign;
let heard: string[];

// Loads the code before the tests, because that takes some time.
beforeAll(() => Promise.all([import('./show-dialog'), import('./alert/alert')]));

beforeEach(async () => {
  const states = ['one', 'two'].map(name => ({ name, url: `/${name}?product`, component: Screen }));
  TestBed.configureTestingModule({ providers: [provideUIRouter({ states })] });
  design = TestBed.inject(MDesign);
  heard = [];
  const events = TestBed.inject(Events);
  events.on('mDesign.shown', () => heard.push('shown'));
  events.on('mDesign.closed', () => heard.push('closed'));
  await TestBed.inject(StateService).go('one');
});

afterEach(async () => {
  while (count() || design.activeDialog || design.wouldReloadLoseDialog) {
    design.hide();
    await new Promise(resolve => setTimeout(resolve, 20));
  }
});

/** Opens a dialog, and adds its result to `heard`. */
function open(name: string, options: Partial<DialogOptions> = {}): void {
  design.dialog({ load, ...options }).then(
    value => heard.push(`${name} ${value}`),
    reason => heard.push(`${name} failed ${reason}`),
  );
}

it('a second dialog opens only when the first one is closed', async () => {
  open('first');
  open('second');
  await shown(1);
  design.hide('done');
  await told('shown', 'first done', 'shown');
  await shown(1);
  design.cancel('no');
  await told('shown', 'first done', 'shown', 'closed', 'second failed no');
});

it('wouldReloadLoseDialog is false for a dialog that opens again after the reload', async () => {
  open('greeting', { comesAgain: true });
  await shown(1);
  expect(design.wouldReloadLoseDialog).toBe(false);
  open('news');
  expect(design.wouldReloadLoseDialog).toBe(true);
});

it('a dialog with the option “multiple” lets other dialogs open above it', async () => {
  open('below', { multiple: true });
  open('above');
  open('waiting', { multiple: false });
  await shown(2);
  design.hide();
  await told('shown', 'shown', 'closed', 'above undefined');
  design.hide();
  await told('shown', 'shown', 'closed', 'above undefined', 'below undefined', 'shown');
});

it('hides the page from screen readers until all dialogs are closed', async () => {
  const page = document.body.appendChild(document.createElement('main'));
  open('below', { multiple: true });
  const below = design.activeDialog;
  await vi.waitFor(() => expect(page.ariaHidden).toBe('true'));
  open('above');
  await shown(2);
  below?.hide();
  await shown(1);
  design.hide();
  await shown(0);
  expect(page.ariaHidden).toBeNull();
  page.remove();
});

it('closing a dialog twice doesn’t close the next one', async () => {
  open('first');
  const first = design.activeDialog;
  open('second');
  await shown(1);
  design.cancel('no');
  await told('shown', 'first failed no', 'shown');
  first?.hide('late');
  expect(design.activeDialog).not.toBeNull();
});

it('a dialog can close itself while another one is open above it', async () => {
  open('below', { load: async () => Question });
  open('above', { multiple: true });
  await shown(2);
  document.querySelector<HTMLElement>('[role=dialog] button')!.click();
  await told('shown', 'shown', 'closed', 'below true');
});

it('screen readers name a dialog by its heading, even if the heading appears later', async () => {
  @Component({ imports: [QvDialog], template: '@if (isRead) { <qv-dialog heading="Late" /> }' })
  class Reading {
    protected get isRead(): boolean {
      return isRead;
    }
  }
  let isRead = false;
  open('reading', { load: async () => Reading });
  await shown(1);
  isRead = true;
  TestBed.tick();
  const dialog = document.querySelector('[role=dialog]')!;
  const names = dialog
    .getAttribute('aria-labelledby')!
    .split(' ')
    .map(id => document.getElementById(id)?.textContent);
  expect(names[0]).toBe('Late');
});

it('a double tap on a button that closes its dialog doesn’t close the dialog below', async () => {
  open('below', { multiple: true });
  open('question', { load: async () => Question });
  await shown(2);
  const button = document.querySelector<HTMLElement>('[role=dialog] button')!;
  button.click();
  button.click();
  await told('shown', 'shown', 'closed', 'question true');
  expect(design.activeDialog).not.toBeNull();
});

it('a dialog that is closed while its code is loading never appears', async () => {
  let arrive!: () => void;
  open('late', { load: () => new Promise(resolve => (arrive = () => resolve(Plain))) });
  design.hide('early');
  arrive();
  await told('shown', 'closed', 'late early');
  expect(count()).toBe(0);
});

describe('opening another screen while a dialog is open', () => {
  it.each([
    ['is refused, but closes the dialog', {}, {}, 'one', 0],
    [
      'is refused, and leaves the dialog open if a tap outside wouldn’t close it',
      { clickOutsideToClose: false },
      {},
      'one',
      1,
    ],
    [
      'is allowed if the dialog has the option “dontPreventRouteChange”',
      { dontPreventRouteChange: true },
      {},
      'two',
      1,
    ],
    ['is allowed if the new URL contains a dialog', {}, { product: '1' }, 'two', 1],
  ])('%s', async (_title, options, params, screen, left) => {
    open('dialog', options);
    await shown(1);
    const state = TestBed.inject(StateService);
    await state.go('two', params).catch(() => undefined);
    expect(state.current.name).toBe(screen);
    await shown(left);
  });

  it.each([
    ['is allowed after makeWay(), which closes all dialogs', true, 'two', 0],
    ['is refused after makeWay() if a tap outside wouldn’t close one of the dialogs', false, 'one', 1],
  ])('%s', async (_title, clickOutsideToClose, screen, left) => {
    open('form', { multiple: true, clickOutsideToClose });
    open('text with a link');
    await shown(2);
    design.makeWay();
    const state = TestBed.inject(StateService);
    await state.go('two').catch(() => undefined);
    expect(state.current.name).toBe(screen);
    await shown(left);
  });

  it('is allowed if the new screen was already loading when the dialog opened', async () => {
    const state = TestBed.inject(StateService);
    const move = state.go('two');
    open('news');
    await move;
    expect(state.current.name).toBe('two');
    await shown(1);
  });

  it('is allowed after ignoreNextUrlChange(), but not if two dialogs are open', async () => {
    const state = TestBed.inject(StateService);
    open('below', { multiple: true });
    await shown(1);
    design.ignoreNextUrlChange();
    await state.go('two');
    expect(state.current.name).toBe('two');
    open('above');
    await shown(2);
    design.ignoreNextUrlChange();
    await state.go('one').catch(() => undefined);
    expect(state.current.name).toBe('two');
  });
});

it('an alert shows its “content” as plain text, and its “markup” as HTML', async () => {
  TestBed.inject(Root).title = 'Cart';
  const says = (markup: string) =>
    vi.waitFor(() => expect(document.querySelector('[role=alertdialog] .content')?.innerHTML).toContain(markup));
  void design.alert('<b>{{title}}</b>');
  await says('&lt;b&gt;{{title}}&lt;/b&gt;');
  design.hide();
  await shown(0);
  void design.alert({ markup: '<b onclick="x()">{{title}}</b>' });
  await says('<b>Cart</b>');
});

it.each([
  ['OK', true],
  ['Not now', false],
])('after a tap on "%s", confirm() returns %s', async (name, agreed) => {
  const answer = design.confirm({ content: 'Really?', cancel: 'Not now' });
  const button = () => [...document.querySelectorAll('button')].find(each => each.textContent?.trim() === name);
  await vi.waitFor(() => expect(button()).toBeTruthy());
  button()!.click();
  expect(await answer).toBe(agreed);
});
