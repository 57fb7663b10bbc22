import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { StateService, Transition, TransitionService, UrlService } from '@uirouter/angular';
import { EnLanguage, loadTexts } from '../../translations/languages';
import { Loading } from '../api/loading';
import { Events } from '../events';
import { insist, later } from '../later';
import { Root } from '../root';
import type { LinkedErrors } from '../linked-errors';
import { quietly } from '../quietly';
import { OpenDialog } from './open-dialog';
import { DialogOptions } from './options';
import { QV_URL_DIALOG_QUERY_PARAMS } from './params';
import { stopSecondTap } from './second-tap';

declare module '../events' {
  interface AppEvents {
    'mDesign.shown': void;
    'mDesign.closed': void;
  }
}

/** What an alert or a question says: `content` shows as plain text, `markup` is for the app's own texts only. */
export interface Message extends Omit<DialogOptions, 'load' | 'inputs'> {
  /** Several are paragraphs. */
  content?: string | string[];
  markup?: string;
  title?: string;
}

interface Question extends Message {
  ok?: string;
  cancel?: string;
  isDangerous?: boolean;
}

/** Why a dialog that minds a change of screen was cancelled. */
export class LocationChange extends Error {
  override message = 'Canceled due to location change';
}

/** The only way to show a dialog. One is open at a time and the others wait, unless they ask to stack. */
@Injectable({ providedIn: 'root' })
export class MDesign {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly loading = inject(Loading);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);
  private readonly url = inject(UrlService);
  private readonly stack: OpenDialog[] = [];
  private readonly waiting: OpenDialog[] = [];
  /** What was open when each move began. */
  private readonly before = new WeakMap<Transition, OpenDialog[]>();
  private ignored = 0;
  private latest: Promise<unknown> = Promise.resolve();

  constructor() {
    later(() => import('./show-dialog'));
    later(loadAlert);
    later(() => loadTexts(EnLanguage));
    const transitions = inject(TransitionService);
    transitions.onCreate({}, transition => void this.before.set(transition, this.openDialogs));
    transitions.onStart({}, transition => this.guard(transition), { priority: -10 });
  }

  /** The dialog on top. One that is on its way out doesn't count. */
  get activeDialog(): OpenDialog | null {
    return this.openDialogs.at(-1) ?? null;
  }

  /** All that show, one above another. */
  get openDialogs(): OpenDialog[] {
    return this.stack.filter(isOpen);
  }

  /** Something is said or asked, or waits to be, that no start brings anew. */
  get isAsking(): boolean {
    return [...this.openDialogs, ...this.waiting].some(({ options }) => !options.comesAgain);
  }

  /** What is open since before the move began, the dialog on top last. What is said later stays above the next screen. */
  openBefore(transition: Transition, above?: OpenDialog): OpenDialog[] {
    const before = this.before.get(transition.originalTransition());
    const start = above ? this.stack.indexOf(above) + 1 : 0;
    return this.stack.slice(start).filter(dialog => isOpen(dialog) && before?.includes(dialog));
  }

  get isCurrentUrlADialog(): boolean {
    return namesDialog(this.url.url());
  }

  /** Answers what the dialog is hidden with; fails with the reason for which it is cancelled, if there is one. */
  dialog<C, R = unknown>(options: DialogOptions<C>): Promise<R> {
    return new Promise((resolve, reject) => {
      const dialog = new OpenDialog({ ...options } as DialogOptions, resolve as (value: unknown) => void, reject);
      void options.until?.then(() => dialog.cancel());
      void this.open(dialog);
    });
  }

  /** Answers once it has closed, whichever way. */
  async alert(message: string | (Message & { buttonText?: string }), targetEvent?: Event): Promise<void> {
    const { buttonText: ok, ...rest } = typeof message === 'string' ? { content: message } : message;
    await this.ask({ ...rest, ok }, targetEvent);
  }

  /** Whether the shopper pressed OK. */
  async confirm(message: string | Question, targetEvent?: Event): Promise<boolean> {
    const question = typeof message === 'string' ? { content: message } : message;
    return !!(await this.ask({ cancel: 'Cancel', ...question }, targetEvent));
  }

  /** Whether the shopper pressed OK or the other button; nothing when they pressed neither. */
  ask(question: Question, targetEvent?: Event): Promise<boolean | undefined> {
    const { title, content, markup, ok, cancel, isDangerous, ...options } = question;
    const inputs = { title, content, markup, ok, cancel, isDangerous };
    return quietly(
      this.dialog<unknown, boolean>({
        load: loadAlert,
        inputs,
        role: 'alertdialog',
        targetEvent,
        ...options,
      }),
    );
  }

  /** Closes the dialog on top. A dialog closes itself by `inject(OpenDialog)`. */
  hide(value?: unknown): void {
    this.activeDialog?.hide(value);
  }

  /** Closes the dialog on top without an answer. */
  cancel(reason?: unknown): void {
    this.activeDialog?.cancel(reason);
  }

  /**
   * For a step that the app takes by itself: settles once the shopper has been asked all that is asked at the start, and no
   * dialog shows or waits that the step would close unread, and be refused by.
   */
  async allClosed(): Promise<void> {
    await this.waitForInitDialog();
    while (this.guarding.length || this.waiting.length) await this.events.next('mDesign.closed');
  }

  /** Settles when nothing more is asked at the start. Never does while the shop is closed. */
  async waitForInitDialog(): Promise<void> {
    if (!this.root.initDialogClosed) await this.events.next('initDialog.closed');
  }

  /** Lets the next change of address through although a dialog is open; no screen uses it so far. */
  ignoreNextUrlChange(): void {
    this.ignored++;
  }

  /** Those that mind a change of screen. */
  private get guarding(): OpenDialog[] {
    return this.stack.filter(dialog => isOpen(dialog) && isGuarding(dialog));
  }

  private async open(dialog: OpenDialog): Promise<void> {
    const { options } = dialog;
    const below = this.stack.at(-1);
    // A message lets none come above it by itself: they are read one after another.
    const asking = this.stack.findLast(each => each.options.role !== 'alertdialog');
    if (asking?.options.multiple) options.multiple ??= true;
    if (below && !options.multiple) return void this.waiting.push(dialog);

    const tapped = options.targetEvent?.target as HTMLElement | undefined;
    dialog.opener =
      // The tap may have met the icon on a button.
      tapped?.closest?.<HTMLElement>('button, a, input, select, [tabindex]') ??
      tapped ??
      (below?.settle ? below.opener : (document.activeElement as HTMLElement));
    this.stack.push(dialog);
    // Until it shows, the same button could be tapped again.
    stopSecondTap();
    this.events.emit('mDesign.shown');
    try {
      // What is asked for later is shown above, whichever code arrives first.
      const texts = quietly(loadTexts(EnLanguage));
      const code = insist(() => Promise.all([import('./show-dialog'), options.load()]));
      const ready = Promise.all([code, this.latest, texts]);
      this.latest = quietly(ready);
      const [[{ showDialog }, component]] = await ready.finally(this.loading.raise(null));
      if (!dialog.settle) {
        dialog.shown = showDialog(this.injector, component, dialog);
        await dialog.shown.closed;
      }
    } catch (error) {
      // Whoever asked may not mind; the shopper, who sees nothing, does. The address may name the dialog.
      this.injector.get<LinkedErrors>(ErrorHandler).handleError(error, location.href);
      dialog.cancel();
    }
    dialog.settle?.();
    this.stack.splice(this.stack.indexOf(dialog), 1);
    if (this.stack.length || !this.waiting.length) this.events.emit('mDesign.closed');
    else setTimeout(() => this.waiting.length && void this.open(this.waiting.shift()!));
  }

  /** Refuses to leave the screen under an open dialog; one that closes on a tap outside closes instead. */
  private guard(transition: Transition): false | void {
    const guarded = this.openBefore(transition).filter(isGuarding);
    if (!guarded.length || !this.url.config.html5Mode() || !transition.from().name) return;
    const from = this.state.href(transition.from(), transition.params('from')) ?? '';
    const to = this.state.href(transition.to(), transition.params()) ?? '';
    // A screen that notes what it shows in its address stays.
    if (from === to || (transition.dynamic() && transition.options().location !== true)) return;
    const refusing = guarded.slice(this.ignored);
    this.ignored -= guarded.length - refusing.length;
    if (!refusing.length || namesDialog(from) || namesDialog(to)) return;
    const top = refusing.at(-1)!;
    if (top.options.clickOutsideToClose ?? true) top.cancel(new LocationChange());
    return false;
  }
}

const loadAlert = () => import('./alert/alert').then(m => m.AlertDialog);

const isOpen = ({ settle }: OpenDialog) => !settle;
const isGuarding = ({ options }: OpenDialog) => !options.dontPreventRouteChange;

const namesDialog = (url: string) => {
  const query = new URLSearchParams(url.split('?')[1]);
  return QV_URL_DIALOG_QUERY_PARAMS.some(name => query.has(name));
};
