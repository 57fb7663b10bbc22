import { Component, inject } from '@angular/core';
import { UIView } from '@uirouter/angular';
import { Root } from './frame/root';

/** The frame around every screen. */
@Component({ selector: 'app-root', imports: [UIView], templateUrl: './app.html', styleUrl: './app.scss' })
export class App {
  protected readonly root = inject(Root);
}
