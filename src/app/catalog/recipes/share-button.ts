import { Component, ElementRef, afterNextRender, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { loadScript } from '../../frame/load-script';
import { webAddress } from '../../frame/routing/address';

declare global {
  /** The social network's script, which draws its buttons. */
  var FB: { XFBML: { parse(root: HTMLElement): void } } | undefined;
}

let script: Promise<void> | undefined;

/** The social network's button that shares a recipe; nothing where the retailer has none. */
@Component({
  selector: 'share-button',
  template: `
    <div class="fb-share-button" data-layout="button" [attr.data-href]="address"></div>
  `,
})
export class ShareButton {
  private readonly state = inject(StateService);

  /** Of the recipe alone: the address that shows may tell who the shopper is. */
  protected readonly address = webAddress(
    this.state.href('app.home', { recipe: this.state.params['recipe'] }, { inherit: false })!,
    inject(Config).retailer?.domain,
  );

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterNextRender(async () => {
      if (!qv.shareScript) return;
      const url = new URL(qv.shareScript, document.baseURI).href;
      script ??= globalThis.FB ? Promise.resolve() : loadScript(url);
      await script.then(
        () => globalThis.FB?.XFBML.parse(element),
        () => (script = undefined),
      );
    });
  }
}
