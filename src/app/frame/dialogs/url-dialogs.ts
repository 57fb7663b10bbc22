import { Injectable, InjectionToken, Injector, Provider, inject, runInInjectionContext } from '@angular/core';
import { TargetState, Transition, UIRouter } from '@uirouter/angular';
import { Deferred, deferred } from '../deferred';
import { AppEvents, Events } from '../events';
import { headStart } from '../head-start';
import { quietly } from '../quietly';
import { Address } from '../routing/address';
import { Destination } from '../routing/destination';
import { MDesign } from './m-design';
import { OpenDialog } from './open-dialog';
import { DialogOptions } from './options';
import { wait } from '../wait';

declare module '../events' {
  interface AppEvents {
    /** The address has lost such a dialog, or names one or another. */
    'dialogUrlManager.routeChanged': { oldParam?: UrlParam; newParam?: UrlParam; dialogPromise?: Promise<unknown> };
  }
}

export interface UrlParam {
  paramName: string;
  paramValue: string;
}

/** A dialog that is open while the address names it. Its functions may call inject() before their first await. */
export interface UrlDialog<T> {
  /** The first of them in the address opens it. */
  queryParams: readonly string[];
  /** Belong to it as well. */
  dataQueryParams?: readonly string[];
  /** False takes the parameter out of the address again. */
  canShow?: (param: UrlParam) => boolean;
  /** Makes the dialog's value of the parameter; without it the value is the parameter's text. */
  paramResolve?: (param: UrlParam & { savedParamData: unknown }) => T | Promise<T>;
  /** Opens it at once with `showLinked()`, and answers that promise. */
  show: (dialog: UrlParam & { value: T; params: Record<string, string> }) => Promise<unknown>;
  /** What is asked or told on the way to another screen: "back" doesn't lead to it again. */
  isAskedOnce?: boolean;
  /** Links lead to it: where the app opens with it, it is drawn before the screen that it covers. */
  comesFirst?: boolean;
  /** Told the new value while the dialog stays open. */
  paramChangedEventName?: { [K in keyof AppEvents]: T extends AppEvents[K] ? K : never }[keyof AppEvents];
}

const URL_DIALOG = new InjectionToken<UrlDialog<unknown>[]>('URL_DIALOG');

/** Registers a dialog by address, in a subsystem's `setup`. Where an address names several, the last one shows. */
export const urlDialog = <T = string>(dialog: UrlDialog<T>): Provider => ({
  provide: URL_DIALOG,
  multi: true,
  useValue: dialog,
});

/** A dialog by address lies above others, and closes with its address. */
export const showLinked = <C>(options: DialogOptions<C>): Promise<unknown> =>
  inject(MDesign).dialog({ multiple: true, dontPreventRouteChange: true, comesAgain: true, ...options });

interface Match {
  dialog: UrlDialog<unknown>;
  param: UrlParam;
  params: Record<string, string>;
}

interface Open extends Match {
  /** It was opened here, and not by a link or a reload. */
  isPressed?: boolean;
  /** What the dialog answers; nothing if the address loses it before it shows. */
  result: Deferred<unknown>;
  /** The dialog itself, once its value is known. */
  shown?: OpenDialog | null;
  /** What it was like, where "back" leads to it. */
  kept?: OpenDialog['kept'];
  /** What was known already for its value. */
  data?: unknown;
}

const without = (names: readonly string[]) => Object.fromEntries(names.map(name => [name, null]));
const paramsOf = ({ queryParams, dataQueryParams = [] }: UrlDialog<unknown>) => [...queryParams, ...dataQueryParams];
const isSame = (one?: UrlParam, other?: UrlParam) =>
  one?.paramName === other?.paramName && one?.paramValue === other?.paramValue;
const byAddress = (transition: Transition) => transition.originalTransition().options().source === 'url';

/**
 * Opens and closes the dialogs that the address names, so that they survive a reload and close with "back". While
 * another dialog lies above such a dialog, "back" closes that one.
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
  /** What the dialogs were like from which the shopper went on, by position in the history. */
  private readonly places = new Map<number, Pick<Open, 'kept' | 'data'>>();
  /** The one that the address names. */
  private open?: Open;
  private goingBack?: Promise<void>;
  /** The first screen waits for this: a dialog that comes first is being drawn. */
  headStart?: Promise<unknown>;

  constructor() {
    const { stateService, transitionService } = this.router;
    // A link that is drawn under a dialog leads to its screen alone, unless it names the dialog itself.
    const href = stateService.href.bind(stateService);
    stateService.href = (to, params, options) => href(to, { ...this.withoutDialogs(), ...params }, options);
    // From the very start: a screen that is there already would be taken away, and made once more.
    transitionService.onBefore({}, transition => this.giveHeadStart(transition), { priority: 20, invokeLimit: 1 });
    transitionService.onBefore({}, transition => this.leaveBehind(transition), { priority: 10 });
    transitionService.onStart({}, transition => this.closeBefore(transition), { priority: -20 });
    transitionService.onSuccess({}, transition => this.follow(transition), { priority: -20 });
  }

  /** The dialog on top is the one that the address names. */
  get isOnTop(): boolean {
    return !!this.open?.shown && this.design.activeDialog === this.open.shown;
  }

  /** Opens the dialog that the parameters name; answers its result. */
  async setDialogParams(params: Record<string, string | number | boolean | null | undefined>): Promise<unknown> {
    if (!this.router.globals.current.name) await this.destination.arrival();
    // Who presses something else before the dialog shows has changed their mind: "back" doesn't lead to it. It does lead
    // to a link's, before which the app may ask for a login.
    const isGivenUp = this.open?.isPressed && !this.open.shown?.shown;
    // While another screen is on its way, what replaces an address counts as a note of the one that is being left.
    const location = isGivenUp && !this.router.globals.transition ? 'replace' : true;
    await this.router.stateService.go('.', { ...this.withoutDialogs(), ...params }, { location });
    const { open } = this;
    if (!open || String(params[open.param.paramName]) !== open.param.paramValue) throw new Error("Didn't open");
    open.isPressed = true;
    return open.result.promise;
  }

  /** Closes the dialog by going back to before it opened, or else by taking it out of the address. */
  backClose(): Promise<void> {
    return (this.goingBack ??= this.goBack().finally(() => (this.goingBack = undefined)));
  }

  /** Keeps what is known already for the dialog's `paramResolve`. */
  saveData(paramName: string, data: unknown): void {
    this.saved.set(paramName, data);
  }

  private async goBack(): Promise<void> {
    const rest = this.withoutDialogs();
    if (!Object.keys(rest).length) return;
    const { position, dialogPosition } = this.address.entry;
    // By then it may have closed by itself.
    const location = this.inAddress.some(({ isAskedOnce }) => isAskedOnce) ? 'replace' : true;
    if (!dialogPosition) return void (await this.router.stateService.go('.', rest, { location }));
    this.address.historyGo(dialogPosition - position - 1);
    await Promise.race([this.destination.arrival(), wait(500)]);
  }

  /** Those that the address names now. */
  private get inAddress(): UrlDialog<unknown>[] {
    const { params } = this.router.globals;
    return this.dialogs.filter(({ queryParams }) => queryParams.some(name => params[name] != null));
  }

  /** What takes them out of it. */
  private withoutDialogs(): Record<string, null> {
    return without(this.inAddress.flatMap(paramsOf));
  }

  private named(transition: Transition): Match[] {
    const values = transition.params();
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
    !dialog.canShow || this.run(() => dialog.canShow!(param));

  private run<T>(fn: () => T): T {
    return runInInjectionContext(this.injector, fn);
  }

  private giveHeadStart(transition: Transition): void {
    if (!this.named(transition).at(-1)?.dialog.comesFirst) return;
    this.headStart = headStart(this.events.next('mDesign.shown')).then(() => (this.headStart = undefined));
  }

  /** A dialog stays behind when the shopper moves on to another screen. */
  private leaveBehind(transition: Transition): TargetState | void {
    if (!transition.from().name || transition.from() === transition.to() || byAddress(transition)) return;
    const [from, to] = [transition.params('from'), transition.params()];
    const inherited = (name: string) => to[name] != null && to[name] === from[name];
    const left = this.dialogs.filter(({ queryParams }) => queryParams.some(inherited));
    if (!left.length) return;
    const target = transition.targetState().withParams(without(left.flatMap(paramsOf).filter(inherited)));
    return left.some(({ isAskedOnce }) => isAskedOnce) ? target.withOptions({ location: 'replace' }) : target;
  }

  private async closeBefore(transition: Transition): Promise<false | void> {
    const { open, design } = this;
    if (!open) return;
    this.places.set(this.address.settledPosition, { kept: open.shown?.place, data: open.data });
    const next = this.named(transition).findLast(this.canShow);
    const { shown, result } = open;
    const isSameDialog = next?.dialog === open.dialog;
    if (isSameDialog && isSame(next.param, open.param)) return;
    // While its code is on the way, it can't be told of another value.
    const stays = isSameDialog && (!shown || !!shown.shown);
    const isClosedHere = !shown || !!shown.settle || !!this.goingBack;
    const covering = isClosedHere ? [] : design.openBefore(transition, shown);
    if (covering.length && byAddress(transition)) {
      covering.at(-1)!.cancel();
      return false;
    }
    if (stays) return;
    this.open = undefined;
    if (!shown) return result.resolve(undefined);
    for (const dialog of covering.reverse()) dialog.cancel();
    shown.hide();
    // One whose code is on the way won't show any more.
    if (shown.shown) await quietly(result.promise);
  }

  private follow(transition: Transition): void {
    const named = this.named(transition);
    const next = named.findLast(this.canShow);
    const refused = named.filter(match => !this.canShow(match)).flatMap(({ params }) => Object.keys(params));
    const { dialog, param: oldParam } = this.open ?? {};
    const isStep = !byAddress(transition) && transition.options().location !== 'replace';
    if (!next) this.address.note({ dialogPosition: undefined });
    // Not when the address was opened with it, since "back" would leave the shop.
    else if (next.dialog !== dialog && isStep) this.address.note({ dialogPosition: this.address.entry.position });
    if (next) this.update(next, byAddress(transition) ? this.places.get(this.address.entry.position) : undefined);
    if (refused.length) void this.router.stateService.go('.', without(refused), { location: 'replace' });
    const { param: newParam, result } = this.open ?? {};
    if (isSame(oldParam, newParam)) return;
    this.events.emit('dialogUrlManager.routeChanged', { oldParam, newParam, dialogPromise: result?.promise });
  }

  private update(next: Match, left?: Pick<Open, 'kept' | 'data'>): void {
    const kept = left?.kept;
    const data = left?.data ?? this.saved.get(next.param.paramName);
    const before = this.open;
    if (before?.dialog === next.dialog) {
      const isChanged = !isSame(before.param, next.param);
      Object.assign(before, next, { kept }, isChanged && { data });
      if (isChanged) void this.apply(before);
      return;
    }
    const open: Open = { ...next, kept, data, result: deferred() };
    this.open = open;
    const closed = () => this.closed(open);
    open.result.promise.then(closed, closed);
    void this.apply(open);
  }

  /** Shows the dialog with the parameter's value, or tells the value to the dialog that shows. */
  private async apply(open: Open): Promise<void> {
    const { dialog, param, params, result, data: savedParamData } = open;
    try {
      const value = dialog.paramResolve
        ? await this.run(() => dialog.paramResolve!({ ...param, savedParamData }))
        : param.paramValue;
      // A link's dialog covers nothing that has yet to be read.
      while (this.design.activeDialog?.options.role === 'alertdialog') await this.events.next('mDesign.closed');
      if (this.open !== open || !isSame(open.param, param)) return;
      if (open.shown) {
        open.shown.kept = open.kept;
        if (dialog.paramChangedEventName) this.events.emit(dialog.paramChangedEventName, value as never);
        return;
      }
      result.resolve(this.run(() => dialog.show({ ...param, value, params })));
      open.shown = this.design.activeDialog;
      if (open.shown) open.shown.kept = open.kept;
    } catch (error) {
      // Another value may have taken its place meanwhile.
      if (isSame(open.param, param)) result.resolve(Promise.reject(error));
    }
  }

  private closed(open: Open): void {
    if (this.open !== open) return;
    this.open = undefined;
    // It closed by itself: the address follows, unless whoever closed it moves on.
    setTimeout(() => this.open || this.router.globals.transition || void this.backClose());
  }
}
