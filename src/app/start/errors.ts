import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { RejectType, Rejection, UIRouterGlobals } from '@uirouter/angular';
import { LocationChange, MDesign } from '../frame/dialogs/m-design';
import { translate } from '../frame/filters/translate';

/** As the browsers word it; the last is Safari's for a web server that answers with its start page instead. */
const MISSING_CODE = /dynamically imported module|importing a module script|not a valid JavaScript MIME type/i;

/** Reports what nobody caught, and tells the shopper when a part of the app can't be fetched. */
@Injectable()
export class Errors extends ErrorHandler {
  private readonly injector = inject(Injector);

  /** For developers on a phone, who have no console. */
  readonly latest: Error[] = [];

  /** What the shopper wanted to see when code was missing. Other parts of the page may be missing at the same time. */
  private wantedUrl?: string;
  private explaining?: Promise<void>;

  override handleError(error: unknown, wantedUrl?: string): void {
    const cause = error instanceof Error && 'rejection' in error ? error.rejection : error;
    if (cause instanceof Error && MISSING_CODE.test(cause.message)) {
      this.wantedUrl = wantedUrl ?? this.wantedUrl;
      this.explaining ??= this.explain().finally(() => (this.explaining = undefined));
    }
    if (isDismissal(cause)) return;
    if (cause instanceof Error) this.latest.splice(0, this.latest.length, cause, ...this.latest.slice(0, 49));
    super.handleError(error);
  }

  private async explain(): Promise<void> {
    if (await isOutdated(this.wantedUrl ?? location.href)) return location.assign(this.wantedUrl ?? location.href);
    this.wantedUrl = undefined;
    const text = 'No Internet connection';
    // The dialog's own code may be out of reach as well.
    await Promise.all([import('../frame/dialogs/show-dialog'), import('../frame/dialogs/alert/alert')]).then(
      () => this.injector.get(MDesign).alert(text),
      () => window.alert(translate(text)),
    );
    if (!this.injector.get(UIRouterGlobals).current.name) location.reload();
  }
}

/** A dialog closed without an answer, or a step that another one overtook: nobody has to wait for those. */
const isDismissal = (cause: unknown) =>
  cause === undefined ||
  cause instanceof LocationChange ||
  (cause instanceof Rejection && cause.type !== RejectType.ERROR);

/**
 * A new release has replaced the one that runs here, whose parts are gone. Its page takes the old one's place in the
 * browser's cache, for whoever goes there next.
 */
async function isOutdated(wantedUrl: string): Promise<boolean> {
  const page = await fetch(wantedUrl, { cache: 'reload', headers: { Accept: 'text/html' } }).then(
    answer => (answer.ok ? answer.text() : ''),
    () => '',
  );
  const scripts = [...document.querySelectorAll<HTMLScriptElement>('script[type=module][src]')];
  // Trains and cafés answer with a page of their own.
  return page.includes('<app-root') && scripts.some(({ src }) => !page.includes(src.split('/').at(-1)!));
}
