import { Component, ElementRef, afterNextRender, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { loadScript } from '../../frame/load-script';
import { webUrl } from '../../frame/routing/address';

declare global {
  /** The script of the social network, which draws its buttons. */
  var FB: { XFBML: { parse(root: HTMLElement): void } } | undefined;
}

let script: Promise<void> | undefined;

/** The social network's button for sharing a recipe. It stays empty if no share script is configured. */
@Component({
  selector: 'share-button',
  template: `
    <div class="fb-share-button" data-layout="button" [attr.data-href]="address"></div>
  `,
})
export class ShareButton {
  private readonly state = inject(StateService);

  /** URL that names only the recipe. The current URL may also contain data about the shopper. */
  protected readonly address = webUrl(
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
