import { Component, DoCheck, inject } from '@angular/core';
import { UIView } from '@uirouter/angular';
import { Retailer } from './frame/config/retailer';
import { Root } from './frame/root';
import { Unreachable } from './frame/start/unreachable';
import { MainContent } from './frame/widgets/main-content';

/** The frame around every screen. */
@Component({
  selector: 'app-root',
  imports: [MainContent, UIView, Unreachable],
  templateUrl: './app.html',
  styleUrl: './app.scss',
})
export class App implements DoCheck {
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
