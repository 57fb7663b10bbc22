import { Component, OnInit, inject, input } from '@angular/core';
import type { Settings } from '../../frame/config/settings';
import { Retailer } from '../../frame/config/retailer';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { Root } from '../../frame/root';
import { PageTitle } from '../../frame/widgets/page-title';

/** A screen with a text of the retailer, such as the terms. */
@Component({
  selector: 'qv-bind-html',
  imports: [PageTitle, TrustHtmlPipe],
  template: `
    <page-title />
    @if (content === undefined) {
      <div class="skeleton" aria-hidden="true"></div>
    } @else if (content) {
      <div class="markup card" dir="auto" [innerHTML]="content | trustHtml"></div>
    }
  `,
  styleUrl: './bind-html.scss',
})
export class BindHtml implements OnInit {
  private readonly retailer = inject(Retailer);
  private readonly root = inject(Root);
  /** The title of the screen, and the name of the setting that contains the text. */
  readonly page = input.required<{ title: string; setting: keyof Settings }>();
  protected content?: string;

  async ngOnInit(): Promise<void> {
    const { title, setting } = this.page();
    // Sets the title later, because Angular has already checked the header, which shows it.
    queueMicrotask(() => (this.root.title = title));
    const { settings } = await this.retailer.getRetailerSettings();
    this.content = (settings[setting] as string | undefined) ?? '';
  }
}
