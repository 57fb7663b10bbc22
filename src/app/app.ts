import { Component, inject } from '@angular/core';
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
export class App {
  protected readonly retailer = inject(Retailer);
  protected readonly root = inject(Root);
}
