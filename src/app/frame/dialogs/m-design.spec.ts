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
/** As many dialogs are on screen. */
const shown = (expected: number) => vi.waitFor(() => expect(count()).toBe(expected));
const told = (...expected: string[]) => vi.waitFor(() => expect(heard).toEqual(expected));

let design: MDesign;
let heard: string[];

// The first fetching of code takes its time.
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
  while (count() || design.activeDialog || design.isAsking) {
    design.hide();
    await new Promise(resolve => setTimeout(resolve, 20));
  }
});

/** Opens a dialog and notes how it ends. */
function open(name: string, options: Partial<DialogOptions> = {}): void {
  design.dialog({ load, ...options }).then(
    value => heard.push(`${name} ${value}`),
    reason => heard.push(`${name} failed ${reason}`),
  );
}

it('shows one dialog at a time and settles each when that one closes', async () => {
  open('first');
  open('second');
  await shown(1);
  design.hide('done');
  await told('shown', 'first done', 'shown');
  await shown(1);
  design.cancel('no');
  await told('shown', 'first done', 'shown', 'closed', 'second failed no');
});

it('asks nothing that would get lost while only what every start says shows, and nothing waits behind it', async () => {
  open('greeting', { comesAgain: true });
  await shown(1);
  expect(design.isAsking).toBe(false);
  open('news');
  expect(design.isAsking).toBe(true);
});

it('stacks on a dialog that allows it, and lets the others wait for the whole stack', async () => {
  open('below', { multiple: true });
  open('above');
  open('waiting', { multiple: false });
  await shown(2);
  design.hide();
  await told('shown', 'shown', 'closed', 'above undefined');
  design.hide();
  await told('shown', 'shown', 'closed', 'above undefined', 'below undefined', 'shown');
});

it('the page is there for a screen reader again once the last dialog has closed, whichever that is', async () => {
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

it('leaves the next dialog open when a late answer closes one that has closed already', async () => {
  open('first');
  const first = design.activeDialog;
  open('second');
  await shown(1);
  design.cancel('no');
  await told('shown', 'first failed no', 'shown');
  first?.hide('late');
  expect(design.activeDialog).not.toBeNull();
});

it('a dialog closes itself, though another lies above it', async () => {
  open('below', { load: async () => Question });
  open('above', { multiple: true });
  await shown(2);
  document.querySelector<HTMLElement>('[role=dialog] button')!.click();
  await told('shown', 'shown', 'closed', 'below true');
});

it('a dialog is named by its heading, also by one that comes late', async () => {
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

it('a second press in a dialog that is leaving doesn’t answer the one below it', async () => {
  open('below', { multiple: true });
  open('question', { load: async () => Question });
  await shown(2);
  const button = document.querySelector<HTMLElement>('[role=dialog] button')!;
  button.click();
  button.click();
  await told('shown', 'shown', 'closed', 'question true');
  expect(design.activeDialog).not.toBeNull();
});

it('closes a dialog whose code is still on its way', async () => {
  let arrive!: () => void;
  open('late', { load: () => new Promise(resolve => (arrive = () => resolve(Plain))) });
  design.hide('early');
  arrive();
  await told('shown', 'closed', 'late early');
  expect(count()).toBe(0);
});

describe('a change of screen', () => {
  it.each([
    ['is refused, and the dialog closes', {}, {}, 'one', 0],
    ['is refused by a dialog that must be answered', { clickOutsideToClose: false }, {}, 'one', 1],
    ["goes on under a dialog that doesn't mind", { dontPreventRouteChange: true }, {}, 'two', 1],
    ['goes on to an address that names a dialog', {}, { product: '1' }, 'two', 1],
  ])('%s', async (_title, options, params, screen, left) => {
    open('dialog', options);
    await shown(1);
    const state = TestBed.inject(StateService);
    await state.go('two', params).catch(() => undefined);
    expect(state.current.name).toBe(screen);
    await shown(left);
  });

  it('goes on under what is said after it began', async () => {
    const state = TestBed.inject(StateService);
    const move = state.go('two');
    open('news');
    await move;
    expect(state.current.name).toBe('two');
    await shown(1);
  });

  it('goes on once when it was announced, but only past one dialog', async () => {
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

it('shows plain text as it is, and fills and formats only markup', async () => {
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
])('a question answers whether the shopper agreed: "%s"', async (name, agreed) => {
  const answer = design.confirm({ content: 'Really?', cancel: 'Not now' });
  const button = () => [...document.querySelectorAll('button')].find(each => each.textContent?.trim() === name);
  await vi.waitFor(() => expect(button()).toBeTruthy());
  button()!.click();
  expect(await answer).toBe(agreed);
});
