import { Component, DoCheck, inject } from '@angular/core';
import { UIView } from '@uirouter/angular';
import { Retailer } from './frame/config/retailer';
import { AppFooter } from './bars/footer/footer';
import { InstallApp } from './bars/footer/install-app';
import { AppHeader } from './bars/header/header';
import { Navigation } from './frame/navigation';
import { Root } from './frame/root';
import { SideMenu } from './bars/side-menu/side-menu';
import { Unreachable } from './start/unreachable';
import { MainContent } from './frame/widgets/main-content';

/** The frame around every screen. */
@Component({
  selector: 'app-root',
  imports: [AppFooter, AppHeader, InstallApp, MainContent, SideMenu, UIView, Unreachable],
  templateUrl: './app.html',
  styleUrl: './app.scss',
})
export class App implements DoCheck {
  protected readonly navigation = inject(Navigation);
  protected readonly retailer = inject(Retailer);
  protected readonly root = inject(Root);
  private classes: string[] = [];

  /** The page's body shows as classes what the screens say of themselves. */
  ngDoCheck(): void {
    const classes = Object.values(this.root.bodyClass).filter(name => !!name);
    if (String(classes) === String(this.classes)) return;
    document.body.classList.remove(...this.classes);
    document.body.classList.add(...classes);
    this.classes = classes;
  }
}
