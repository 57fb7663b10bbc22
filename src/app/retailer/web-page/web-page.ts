import { Component, OnInit, input } from '@angular/core';
import { WebPageComponent, generateHtml } from '../../catalog/home/html-components-renderer';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';

/** A screen with a page that the retailer has composed. */
@Component({
  selector: 'qv-web-page',
  imports: [TrustHtmlPipe],
  template: '<div class="card markup" dir="auto" [innerHTML]="html | trustHtml"></div>',
  styles: `
    :host {
      padding: var(--s3);
    }

    .card {
      display: flow-root;
    }
  `,
})
export class WebPageCtrl implements OnInit {
  readonly webPage = input.required<{ components: WebPageComponent[] }>();
  protected html = '';

  ngOnInit(): void {
    this.html = generateHtml(this.webPage().components);
  }
}
