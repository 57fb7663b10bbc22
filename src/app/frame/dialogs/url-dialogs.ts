import { Injectable, InjectionToken, Injector, Provider, inject, runInInjectionContext } from '@angular/core';
import { TargetState, Transition, UIRouter } from '@uirouter/angular';
import { Deferred, deferred } from '../deferred';
import { AppEvents, Events } from '../events';
import { waitUntilShown } from '../head-start';
import { quietly } from '../quietly';
import { Address } from '../routing/address';
import { Destination } from '../routing/destination';
import { MDesign } from './m-design';
import { OpenDialog } from './open-dialog';
import { DialogOptions } from './options';
import { wait } from '../wait';

declare module '../events' {
  interface AppEvents {
    /** The URL has opened or closed a dialog, or has given the open one another parameter. */
    'dialogUrlManager.routeChanged': { oldParam?: UrlParam; newParam?: UrlParam; dialogPromise?: Promise<unknown> };
  }
}

export interface UrlParam {
  paramName: string;
  paramValue: string;
}

/**
 * A dialog that is open as long as the URL contains its parameter. Its functions may call inject() before their first
 * await.
 */
export interface UrlDialog<T> {
  /** URL parameters that open the dialog. If the URL contains several of them, the first in this list counts. */
  queryParams: readonly string[];
  /** URL parameters with further data for the dialog. */
  dataQueryParams?: readonly string[];
  /** If this returns false, the dialog doesn't open, and its parameters are removed from the URL. */
  canShow?: (param: UrlParam) => boolean;
  /**
   * Converts the parameter to the value that the dialog needs, such as a product. By default, the value is the
   * parameter's text.
   */
  paramResolve?: (param: UrlParam & { savedParamData: unknown }) => T | Promise<T>;
  /** Opens the dialog, and returns its result. Has to call `showUrlDialog()` before the first `await`. */
  show: (dialog: UrlParam & { value: T; params: Record<string, string> }) => Promise<unknown>;
  /** Whether "back" skips the dialog after the shopper has closed it or gone to another screen. */
  isAskedOnce?: boolean;
  /** Whether the dialog is drawn before the screen behind it, if its parameter is in the URL when the app starts. */
  comesFirst?: boolean;
  /** The event that is emitted with the new value if the parameter changes while the dialog is open. */
  paramChangedEventName?: { [K in keyof AppEvents]: T extends AppEvents[K] ? K : never }[keyof AppEvents];
}

const URL_DIALOG = new InjectionToken<UrlDialog<unknown>[]>('URL_DIALOG');

/**
 * Returns the provider of a dialog that opens when the URL contains its parameter. Each folder lists its dialogs in its
 * `setup.ts`.
 *
 * If a URL contains the parameters of several dialogs, only one of them opens. Dialogs whose `canShow` returns false
 * are left out, and of the others, the one that was registered last opens.
 */
export const provideUrlDialog = <T = string>(dialog: UrlDialog<T>): Provider => ({
  provide: URL_DIALOG,
  multi: true,
  useValue: dialog,
});

/**
 * Call this in `UrlDialog.show` to open the dialog. The dialog may open above others. It doesn't keep other screens
 * from opening, because it closes when its parameter is no longer in the URL.
 */
export const showUrlDialog = <C>(options: DialogOptions<C>): Promise<unknown> =>
  inject(MDesign).dialog({ multiple: true, dontPreventRouteChange: true, comesAgain: true, ...options });

interface Match {
  dialog: UrlDialog<unknown>;
  param: UrlParam;
  params: Record<string, string>;
}

interface Open extends Match {
  /** Whether `setDialogParams` has opened the dialog or changed its parameter. */
  isPressed?: boolean;
  /** Settles with the dialog's result, or with undefined if the dialog is removed from the URL before it opens. */
  result: Deferred<unknown>;
  /** The dialog that `UrlDialog.show` has opened. Its component may still be loading. */
  shown?: OpenDialog | null;
  /** The values for `OpenDialog.kept`, if the shopper has returned to the dialog with "back" or "forward". */
  kept?: OpenDialog['kept'];
  /** What is already known of the dialog's content, such as the tapped product (see `saveData`). */
  data?: unknown;
}

const paramsAsNull = (names: readonly string[]) => Object.fromEntries(names.map(name => [name, null]));
const paramNamesOf = ({ queryParams, dataQueryParams = [] }: UrlDialog<unknown>) => [
  ...queryParams,
  ...dataQueryParams,
];
const isSameParam = (one?: UrlParam, other?: UrlParam) =>
  one?.paramName === other?.paramName && one?.paramValue === other?.paramValue;
const isByHistory = (transition: Transition) => transition.originalTransition().options().source === 'url';

/**
 * Opens and closes dialogs according to the URL, so that they survive a reload, and "back" closes them. If another
 * dialog is open above, "back" closes only that one.
 */
@Injectable({ providedIn: 'root' })
export class QvDialogUrlManager {
  private readonly address = inject(Address);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly dialogs = inject(URL_DIALOG, { optional: true }) ?? [];
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly router = inject(UIRouter);
  private readonly saved = new Map<string, unknown>();
  /**
   * The data of dialogs that the shopper has left, by position in the history. "Back" restores them with the dialog.
   */
  private readonly places = new Map<number, Pick<Open, 'kept' | 'data'>>();
  /** The dialog that the URL contains. */
  private open?: Open;
  private goingBack?: Promise<void>;
  /**
   * Set at the start of the app while a dialog with `comesFirst` is opening, but for a second at most. As long as this
   * is set, the screen behind the dialog isn't drawn.
   */
  headStart?: Promise<unknown>;

  constructor() {
    const { stateService, transitionService } = this.router;
    // Keeps the parameters of the open dialog out of the links on the screen. Otherwise, a link that the shopper opens
    // in a new tab would open the dialog there, too.
    const href = stateService.href.bind(stateService);
    stateService.href = (to, params, options) => href(to, { ...this.dialogParamsAsNull(), ...params }, options);
    // If a dialog is to be drawn before the first screen, makes that screen wait. This has to happen early: a screen
    // that is already drawn would be removed, and then created again.
    transitionService.onBefore({}, transition => this.delayFirstScreen(transition), { priority: 20, invokeLimit: 1 });
    transitionService.onBefore({}, transition => this.removeFromNextUrl(transition), { priority: 10 });
    transitionService.onStart({}, transition => this.closeOrRefuse(transition), { priority: -20 });
    transitionService.onSuccess({}, transition => this.updateFromUrl(transition), { priority: -20 });
  }

  get isUrlDialogOnTop(): boolean {
    return !!this.open?.shown && this.design.activeDialog === this.open.shown;
  }

  /** Opens a dialog by adding these parameters to the URL. Returns the result of the dialog. */
  async setDialogParams(params: Record<string, string | number | boolean | null | undefined>): Promise<unknown> {
    if (!this.router.globals.current.name) await this.destination.nextArrival();
    // If the shopper has just opened another dialog that isn't visible yet, they no longer want it, so the new dialog
    // replaces it in the history. But a dialog from a link stays there. It may require a login, and the app has to
    // return to it after the login dialog.
    const isGivenUp = this.open?.isPressed && !this.open.shown?.shown;
    // While another screen is loading, the new dialog replaces nothing, because `rejectLateUrlChange` cancels every
    // replacement then.
    const location = isGivenUp && !this.router.globals.transition ? 'replace' : true;
    await this.router.stateService.go('.', { ...this.dialogParamsAsNull(), ...params }, { location });
    const { open } = this;
    if (!open || String(params[open.param.paramName]) !== open.param.paramValue) throw new Error("Didn't open");
    open.isPressed = true;
    return open.result.promise;
  }

  /**
   * Closes the dialog by going back in the history to before it was opened. If that isn't possible, removes the dialog
   * from the URL.
   */
  backClose(): Promise<void> {
    return (this.goingBack ??= this.goBackBeforeDialog().finally(() => (this.goingBack = undefined)));
  }

  /** Stores data that is known already, so that the dialog's `paramResolve` needn't load it. */
  saveData(paramName: string, data: unknown): void {
    this.saved.set(paramName, data);
  }

  private async goBackBeforeDialog(): Promise<void> {
    const rest = this.dialogParamsAsNull();
    if (!Object.keys(rest).length) return;
    const { position, dialogPosition } = this.address.entry;
    // Looks at the URL instead of `open`, because the dialog itself may be closed already.
    const location = this.dialogsInUrl.some(({ isAskedOnce }) => isAskedOnce) ? 'replace' : true;
    if (!dialogPosition) return void (await this.router.stateService.go('.', rest, { location }));
    this.address.historyGo(dialogPosition - position - 1);
    await Promise.race([this.destination.nextArrival(), wait(500)]);
  }

  private get dialogsInUrl(): UrlDialog<unknown>[] {
    const { params } = this.router.globals;
    return this.dialogs.filter(({ queryParams }) => queryParams.some(name => params[name] != null));
  }

  /**
   * Returns the parameters of the dialogs in the URL, each with the value null. The router then removes them from the
   * URL.
   */
  private dialogParamsAsNull(): Record<string, null> {
    return paramsAsNull(this.dialogsInUrl.flatMap(paramNamesOf));
  }

  private findMatches(transition: Transition, of: 'from' | 'to' = 'to'): Match[] {
    const values = transition.params(of);
    const present = (names: readonly string[] = []) => names.filter(name => values[name] != null);
    return this.dialogs.flatMap(dialog => {
      const [paramName] = present(dialog.queryParams);
      if (!paramName) return [];
      const names = [...present(dialog.queryParams), ...present(dialog.dataQueryParams)];
      const params = Object.fromEntries(names.map(name => [name, String(values[name])]));
      return { dialog, param: { paramName, paramValue: params[paramName] }, params };
    });
  }

  private readonly canShow = ({ dialog, param }: Match): boolean =>
    !dialog.canShow || this.runInContext(() => dialog.canShow!(param));

  private runInContext<T>(fn: () => T): T {
    return runInInjectionContext(this.injector, fn);
  }

  private delayFirstScreen(transition: Transition): void {
    if (!this.findMatches(transition).at(-1)?.dialog.comesFirst) return;
    this.headStart = waitUntilShown(this.events.next('mDesign.shown')).then(() => (this.headStart = undefined));
  }

  /** Removes the current dialog from the URL of the next screen. */
  private removeFromNextUrl(transition: Transition): TargetState | void {
    if (!transition.from().name || transition.from() === transition.to() || isByHistory(transition)) return;
    const [from, to] = [transition.params('from'), transition.params()];
    const inherited = (name: string) => to[name] != null && to[name] === from[name];
    const left = this.dialogs.filter(({ queryParams }) => queryParams.some(inherited));
    if (!left.length) return;
    const target = transition.targetState().withParams(paramsAsNull(left.flatMap(paramNamesOf).filter(inherited)));
    return left.some(({ isAskedOnce }) => isAskedOnce) ? target.withOptions({ location: 'replace' }) : target;
  }

  private async closeOrRefuse(transition: Transition): Promise<false | void> {
    const { open, design } = this;
    if (!open) return;
    this.places.set(this.address.visiblePosition, { kept: open.shown?.valuesToKeep, data: open.data });
    const next = this.findMatches(transition).findLast(this.canShow);
    const { shown, result } = open;
    const isSameDialog = next?.dialog === open.dialog;
    if (isSameDialog && isSameParam(next.param, open.param)) return;
    // If only the value changes, the dialog stays open. But while its code is still loading, it can't receive the new
    // value, so it has to be opened again.
    const stays = isSameDialog && (!shown || !!shown.shown);
    const isClosedHere = !shown || !!shown.settle || !!this.goingBack;
    const covering = isClosedHere ? [] : design.dialogsOpenBefore(transition, shown);
    if (covering.length && isByHistory(transition)) {
      covering.at(-1)!.cancel();
      return false;
    }
    if (stays) return;
    this.open = undefined;
    if (!shown) return result.resolve(undefined);
    for (const dialog of covering.reverse()) dialog.cancel();
    shown.hide();
    // Waits until the dialog has closed. If its code is still loading, it won't appear at all.
    if (shown.shown) await quietly(result.promise);
  }

  private updateFromUrl(transition: Transition): void {
    const named = this.findMatches(transition);
    const next = named.findLast(this.canShow);
    const refused = named.filter(match => !this.canShow(match)).flatMap(({ params }) => Object.keys(params));
    const { dialog } = this.open ?? {};
    // Reads the old URL, because a dialog that the new URL has closed is no longer in `open`.
    const oldParam = this.findMatches(transition, 'from').at(-1)?.param;
    const isStep = !isByHistory(transition) && transition.options().location !== 'replace';
    if (!next) this.address.updateEntry({ dialogPosition: undefined });
    // Stores at which history entry the dialog was opened, so that `backClose` can return to the entry before. If the
    // app was opened with this dialog, stores nothing, because going back would leave the shop.
    else if (next.dialog !== dialog && isStep)
      this.address.updateEntry({ dialogPosition: this.address.entry.position });
    if (next) this.update(next, isByHistory(transition) ? this.places.get(this.address.entry.position) : undefined);
    if (refused.length) void this.router.stateService.go('.', paramsAsNull(refused), { location: 'replace' });
    const { param: newParam, result } = this.open ?? {};
    if (isSameParam(oldParam, newParam)) return;
    this.events.emit('dialogUrlManager.routeChanged', { oldParam, newParam, dialogPromise: result?.promise });
  }

  private update(next: Match, left?: Pick<Open, 'kept' | 'data'>): void {
    const kept = left?.kept;
    const data = left?.data ?? this.saved.get(next.param.paramName);
    const before = this.open;
    if (before?.dialog === next.dialog) {
      const isChanged = !isSameParam(before.param, next.param);
      Object.assign(before, next, { kept }, isChanged && { data });
      if (isChanged) void this.showOrUpdate(before);
      return;
    }
    const open: Open = { ...next, kept, data, result: deferred() };
    this.open = open;
    const closed = () => this.removeClosedFromUrl(open);
    open.result.promise.then(closed, closed);
    void this.showOrUpdate(open);
  }

  /** Opens the dialog with the parameter's value. If it is open already, emits its `paramChangedEventName` instead. */
  private async showOrUpdate(open: Open): Promise<void> {
    const { dialog, param, params, result, data: savedParamData } = open;
    try {
      const value = dialog.paramResolve
        ? await this.runInContext(() => dialog.paramResolve!({ ...param, savedParamData }))
        : param.paramValue;
      // Waits until the shopper has closed an open alert, because the dialog would cover it.
      while (this.design.activeDialog?.options.role === 'alertdialog') await this.events.next('mDesign.closed');
      if (this.open !== open || !isSameParam(open.param, param)) return;
      if (open.shown) {
        open.shown.kept = open.kept;
        if (dialog.paramChangedEventName) this.events.emit(dialog.paramChangedEventName, value as never);
        return;
      }
      result.resolve(this.runInContext(() => dialog.show({ ...param, value, params })));
      open.shown = this.design.activeDialog;
      if (open.shown) open.shown.kept = open.kept;
    } catch (error) {
      // Ignores the error if the URL contains another value by now.
      if (isSameParam(open.param, param)) result.resolve(Promise.reject(error));
    }
  }

  private removeClosedFromUrl(open: Open): void {
    if (this.open !== open) return;
    this.open = undefined;
    // The dialog was closed, but is still in the URL. Removes it there, unless another dialog or screen is opening.
    setTimeout(() => this.open || this.router.globals.transition || void this.backClose());
  }
}
