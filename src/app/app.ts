import { NgTemplateOutlet } from '@angular/common';
import { ApplicationRef, Component, DoCheck, afterNextRender, inject, signal } from '@angular/core';
import { UIRouterGlobals, UIView } from '@uirouter/angular';
import { Retailer } from './frame/config/retailer';
import { AppFooter } from './bars/footer/footer';
import { InstallApp } from './bars/footer/install-app';
import { AppHeader } from './bars/header/header';
import { QvDialogUrlManager } from './frame/dialogs/url-dialogs';
import { waitUntilShown } from './frame/head-start';
import { Navigation } from './frame/navigation';
import { nextPaint } from './frame/painted';
import { Root } from './frame/root';
import { Destination } from './frame/routing/destination';
import { SideMenu } from './bars/side-menu/side-menu';
import { removePlaceholder } from './start/uncover';
import { Unreachable } from './start/unreachable';
import { MainContent } from './frame/widgets/main-content';

/** The root component: the current screen, with the header, the bottom bar and the side menu. */
@Component({
  selector: 'app-root',
  imports: [AppFooter, AppHeader, InstallApp, MainContent, NgTemplateOutlet, SideMenu, UIView, Unreachable],
  templateUrl: './app.html',
  styleUrl: './app.scss',
  host: { '(window:beforeprint)': 'drawForPrint()', '(window:afterprint)': 'root.isPrinted = false' },
})
export class App implements DoCheck {
  protected readonly dialogs = inject(QvDialogUrlManager);
  protected readonly navigation = inject(Navigation);
  protected readonly retailer = inject(Retailer);
  protected readonly root = inject(Root);
  /**
   * Whether to draw the header and the bottom bar. They wait up to a second for the first screen, because the shopper
   * wants to see that first.
   */
  protected readonly hasScreen = signal(false);
  private readonly application = inject(ApplicationRef);
  private readonly globals = inject(UIRouterGlobals);
  private classes: string[] = [];

  constructor() {
    const wide = matchMedia('(width >= 1000px)');
    this.root.isWide = wide.matches;
    wide.addEventListener('change', () => (this.root.isWide = wide.matches));
    const shown = this.globals.current.name ? Promise.resolve() : inject(Destination).nextArrival();
    afterNextRender(() => void this.replacePlaceholder(shown));
  }

  /** Removes the placeholder that imitates the shop, part by part, as the first screen and the bars are drawn. */
  private async replacePlaceholder(shown: Promise<void>): Promise<void> {
    await this.dialogs.headStart;
    void shown.then(() => removePlaceholder('section'));
    // Wait for the first screen, but at most a second, because drawing the bars now would delay it.
    if (!this.globals.current.name) await waitUntilShown(shown);
    await nextPaint();
    this.hasScreen.set(true);
    await nextPaint();
    // What is left of the placeholder now imitates the header and the bottom bar. Remove it when the first screen has
    // opened, because that screen may have no bars to cover it.
    await shown;
    removePlaceholder();
  }

  /** Draws everything immediately, because Firefox prints the page as it is at the end of this event. */
  protected drawForPrint(): void {
    this.root.isPrinted = true;
    this.application.tick();
    // Makes the browser lay out the page. Otherwise, Firefox prints no icons, and no texts of fields.
    document.body.getBoundingClientRect();
  }

  /** Sets the classes in `root.bodyClass` on the page's body. */
  ngDoCheck(): void {
    const classes = Object.values(this.root.bodyClass).filter(name => !!name);
    if (String(classes) === String(this.classes)) return;
    document.body.classList.remove(...this.classes);
    document.body.classList.add(...classes);
    this.classes = classes;
  }
}
