import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { RejectType, Rejection, UIRouterGlobals } from '@uirouter/angular';
import { LocationChange, MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';

/**
 * What browsers say if a part of the app's code can't be loaded. The last text is Safari's message if the web server
 * has returned its start page instead of the code.
 */
const MISSING_CODE = /dynamically imported module|importing a module script|not a valid JavaScript MIME type/i;

/**
 * Logs errors that nothing has caught. If a part of the app's code can't be loaded, reloads the page to get a newer
 * release, or tells the shopper that there is no connection.
 */
@Injectable()
export class Errors extends ErrorHandler {
  private readonly injector = inject(Injector);

  /** The latest errors, for developers on a phone, which has no console. */
  readonly latest: Error[] = [];

  /**
   * The URL that the shopper wanted to open when a part of the app's code couldn't be loaded. Stays set if other parts
   * of the page fail at the same time.
   */
  private wantedUrl?: string;
  private explaining?: Promise<void>;

  override handleError(error: unknown, wantedUrl?: string): void {
    const cause = error instanceof Error && 'rejection' in error ? error.rejection : error;
    if (cause instanceof Error && MISSING_CODE.test(cause.message)) {
      this.wantedUrl = wantedUrl ?? this.wantedUrl;
      this.explaining ??= this.reloadOrAlert().finally(() => (this.explaining = undefined));
    }
    if (isDismissal(cause)) return;
    if (cause instanceof Error) this.latest.splice(0, this.latest.length, cause, ...this.latest.slice(0, 49));
    super.handleError(error);
  }

  private async reloadOrAlert(): Promise<void> {
    if (await fetchIsOutdated(this.wantedUrl ?? location.href)) return location.assign(this.wantedUrl ?? location.href);
    this.wantedUrl = undefined;
    const text = 'No Internet connection';
    // If the code of the alert can't be loaded either, shows the browser's own alert.
    await Promise.all([import('../frame/dialogs/show-dialog'), import('../frame/dialogs/alert/alert')]).then(
      () => this.injector.get(MDesign).alert(text),
      () => window.alert(translate(text)),
    );
    if (!this.injector.get(UIRouterGlobals).current.name) location.reload();
  }
}

/**
 * Whether the cause isn't a real error. For example, a dialog was closed without an answer, or the router has dropped a
 * transition for a newer one.
 */
const isDismissal = (cause: unknown) =>
  cause === undefined ||
  cause instanceof LocationChange ||
  (cause instanceof Rejection && cause.type !== RejectType.ERROR);

/**
 * Returns whether a newer release has replaced the running one on the web server, so that files of the running one
 * are gone. Also updates the page in the browser's cache, so that the next load gets the new release.
 */
async function fetchIsOutdated(wantedUrl: string): Promise<boolean> {
  const page = await fetch(wantedUrl, { cache: 'reload', headers: { Accept: 'text/html' } }).then(
    answer => (answer.ok ? answer.text() : ''),
    () => '',
  );
  const scripts = [...document.querySelectorAll<HTMLScriptElement>('script[type=module][src]')];
  // In trains and cafés, the network may return its own login page instead of the app. That is no newer release.
  return page.includes('<app-root') && scripts.some(({ src }) => !page.includes(src.split('/').at(-1)!));
}
