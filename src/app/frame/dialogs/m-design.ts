import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { StateService, Transition, TransitionService, UrlService } from '@uirouter/angular';
import { EnLanguage, loadTexts } from '../../translations/languages';
import { Loading } from '../api/loading';
import { Events } from '../events';
import { loadWithRetries, preloadWhenIdle } from '../later';
import { Root } from '../root';
import type { LinkedErrors } from '../linked-errors';
import { quietly } from '../quietly';
import { OpenDialog } from './open-dialog';
import { DialogOptions } from './options';
import { QV_URL_DIALOG_QUERY_PARAMS } from './params';
import { ignoreQuickTaps } from './second-tap';

declare module '../events' {
  interface AppEvents {
    'mDesign.shown': void;
    'mDesign.closed': void;
  }
}

/**
 * The text and the options of an alert. `content` is plain text. `markup` is HTML, such as a text from the retailer's
 * settings.
 */
export interface Message extends Omit<DialogOptions, 'load' | 'inputs'> {
  /** A list is shown as paragraphs. */
  content?: string | string[];
  markup?: string;
  title?: string;
}

interface Question extends Message {
  ok?: string;
  cancel?: string;
  isDangerous?: boolean;
}

/** The error with which a dialog is cancelled because another screen was about to open. */
export class LocationChange extends Error {
  override message = 'Canceled due to location change';
}

/** Opens all dialogs. While one is open, further dialogs wait, or open above it (see `DialogOptions.multiple`). */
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
  /** The dialogs that were open when a transition to another screen began. */
  private readonly before = new WeakMap<Transition, OpenDialog[]>();
  private ignored = 0;
  private latest: Promise<unknown> = Promise.resolve();

  constructor() {
    preloadWhenIdle(() => import('./show-dialog'));
    preloadWhenIdle(loadAlert);
    preloadWhenIdle(() => loadTexts(EnLanguage));
    const transitions = inject(TransitionService);
    transitions.onCreate({}, transition => void this.before.set(transition, this.openDialogs));
    transitions.onStart({}, transition => this.refuseAndCloseDialog(transition), { priority: -10 });
  }

  /** The top dialog. Dialogs that are being closed don't count. */
  get activeDialog(): OpenDialog | null {
    return this.openDialogs.at(-1) ?? null;
  }

  /** All open dialogs, the top one last. */
  get openDialogs(): OpenDialog[] {
    return this.stack.filter(isOpen);
  }

  /** Whether a reload would lose an open or waiting dialog, because the next start doesn't open it again. */
  get wouldReloadLoseDialog(): boolean {
    return [...this.openDialogs, ...this.waiting].some(({ options }) => !options.comesAgain);
  }

  /**
   * Returns the open dialogs that were already open when the transition began, the top one last. Newer dialogs aren't
   * included, because they stay open above the next screen. With `above`, returns only the dialogs above that one.
   */
  dialogsOpenBefore(transition: Transition, above?: OpenDialog): OpenDialog[] {
    const before = this.before.get(transition.originalTransition());
    const start = above ? this.stack.indexOf(above) + 1 : 0;
    return this.stack.slice(start).filter(dialog => isOpen(dialog) && before?.includes(dialog));
  }

  get isCurrentUrlADialog(): boolean {
    return hasDialogParam(this.url.url());
  }

  /**
   * Opens a dialog, and returns its result: the value that was passed to `OpenDialog.hide`. Rejects if the dialog is
   * closed without a result, for example by a tap outside.
   */
  dialog<C, R = unknown>(options: DialogOptions<C>): Promise<R> {
    return new Promise((resolve, reject) => {
      const dialog = new OpenDialog({ ...options } as DialogOptions, resolve as (value: unknown) => void, reject);
      void options.until?.then(() => dialog.cancel());
      void this.open(dialog);
    });
  }

  /** Shows an alert. Resolves when it is closed, in whatever way. */
  async alert(message: string | (Message & { buttonText?: string }), targetEvent?: Event): Promise<void> {
    const { buttonText: ok, ...rest } = typeof message === 'string' ? { content: message } : message;
    await this.askYesOrNo({ ...rest, ok }, targetEvent);
  }

  /** Asks the shopper a question. Returns whether they tapped OK. */
  async confirm(message: string | Question, targetEvent?: Event): Promise<boolean> {
    const question = typeof message === 'string' ? { content: message } : message;
    return !!(await this.askYesOrNo({ cancel: 'Cancel', ...question }, targetEvent));
  }

  /**
   * Asks the shopper a question. Returns true if they tapped OK, false if they tapped the other button, and undefined
   * if they closed the dialog in another way.
   */
  askYesOrNo(question: Question, targetEvent?: Event): Promise<boolean | undefined> {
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

  /**
   * Closes the top dialog, and passes the value to the code that has opened it. Components in a dialog should call
   * `hide` of `inject(OpenDialog)` instead.
   */
  hide(value?: unknown): void {
    this.activeDialog?.hide(value);
  }

  /** Closes the top dialog without a result. Its promise rejects with the reason. */
  cancel(reason?: unknown): void {
    this.activeDialog?.cancel(reason);
  }

  /**
   * Call this before following a link in a dialog. Closes the dialogs that would refuse to open another screen, unless
   * one of them stays open even after a tap outside.
   */
  makeWay(): void {
    const { blockingDialogs } = this;
    if (!blockingDialogs.every(canBeLeft)) return;
    for (const dialog of blockingDialogs.reverse()) dialog.cancel(new LocationChange());
  }

  /**
   * Call this before the app opens another screen by itself. Resolves when the dialogs at the start of the app are
   * done, no dialog is waiting, and no open dialog refuses the change of the screen. Otherwise, the change would fail,
   * and might close a dialog that the shopper hasn't read.
   */
  async waitUntilNoneBlocks(): Promise<void> {
    await this.waitForInitDialog();
    while (this.blockingDialogs.length || this.waiting.length) await this.events.next('mDesign.closed');
  }

  /** Resolves when the dialogs at the start of the app are done. While the shop is closed, it never resolves. */
  async waitForInitDialog(): Promise<void> {
    if (!this.root.initDialogClosed) await this.events.next('initDialog.closed');
  }

  /** Allows the next change of the screen even if a dialog is open. No screen uses this. */
  ignoreNextUrlChange(): void {
    this.ignored++;
  }

  /** The open dialogs that refuse a change of the screen. */
  private get blockingDialogs(): OpenDialog[] {
    return this.stack.filter(dialog => isOpen(dialog) && isBlocking(dialog));
  }

  private async open(dialog: OpenDialog): Promise<void> {
    const { options } = dialog;
    const below = this.stack.at(-1);
    // By default, a dialog may open above another one that has `multiple: true`. Open alerts don't count as the other
    // one, because they only have `multiple` in order to open above a dialog themselves.
    const asking = this.stack.findLast(each => each.options.role !== 'alertdialog');
    if (asking?.options.multiple) options.multiple ??= true;
    if (below && !options.multiple) return void this.waiting.push(dialog);

    const tapped = options.targetEvent?.target as HTMLElement | undefined;
    dialog.opener =
      // The shopper may have tapped the icon inside a button.
      tapped?.closest?.<HTMLElement>('button, a, input, select, [tabindex]') ??
      tapped ??
      (below?.settle ? below.opener : (document.activeElement as HTMLElement));
    this.stack.push(dialog);
    // The same button could be tapped again until the dialog is visible.
    ignoreQuickTaps();
    this.events.emit('mDesign.shown');
    try {
      // Also waits for the dialogs that were opened before. Otherwise, this one would be below them if its code is
      // loaded sooner.
      const texts = quietly(loadTexts(EnLanguage));
      const code = loadWithRetries(() => Promise.all([import('./show-dialog'), options.load()]));
      const ready = Promise.all([code, this.latest, texts]);
      this.latest = quietly(ready);
      const [[{ showDialog }, component]] = await ready.finally(this.loading.showLoading(null));
      if (!dialog.settle) {
        dialog.shown = showDialog(this.injector, component, dialog);
        await dialog.shown.closed;
      }
    } catch (error) {
      // Reports the error here. The caller may ignore it, but the shopper has to know why no dialog appears. The error
      // handler may also reload the page at this URL, whose parameters may open the dialog again.
      this.injector.get<LinkedErrors>(ErrorHandler).handleError(error, location.href);
      dialog.cancel();
    }
    dialog.settle?.();
    this.stack.splice(this.stack.indexOf(dialog), 1);
    if (this.stack.length || !this.waiting.length) this.events.emit('mDesign.closed');
    else setTimeout(() => this.waiting.length && void this.open(this.waiting.shift()!));
  }

  /**
   * Refuses to open another screen if an open dialog prevents that (see `dontPreventRouteChange`). Also closes this
   * dialog if a tap outside it would do so. Refuses nothing if the old or the new URL contains the parameter of a
   * dialog, or if the URLs contain a "#" (see `useHash`).
   */
  private refuseAndCloseDialog(transition: Transition): false | void {
    const guarded = this.dialogsOpenBefore(transition).filter(isBlocking);
    if (!guarded.length || !this.url.config.html5Mode() || !transition.from().name) return;
    const from = this.state.href(transition.from(), transition.params('from')) ?? '';
    const to = this.state.href(transition.to(), transition.params()) ?? '';
    // If only the current URL is updated, the same screen stays open, so there is nothing to refuse.
    if (from === to || (transition.dynamic() && transition.options().location !== true)) return;
    const refusing = guarded.slice(this.ignored);
    this.ignored -= guarded.length - refusing.length;
    if (!refusing.length || hasDialogParam(from) || hasDialogParam(to)) return;
    const top = refusing.at(-1)!;
    if (canBeLeft(top)) top.cancel(new LocationChange());
    return false;
  }
}

const loadAlert = () => import('./alert/alert').then(m => m.AlertDialog);

const isOpen = ({ settle }: OpenDialog) => !settle;
const isBlocking = ({ options }: OpenDialog) => !options.dontPreventRouteChange;
const canBeLeft = ({ options }: OpenDialog) => options.clickOutsideToClose ?? true;

const hasDialogParam = (url: string) => {
  const query = new URLSearchParams(url.split('?')[1]);
  return QV_URL_DIALOG_QUERY_PARAMS.some(name => query.has(name));
};
