import { Component } from '@angular/core';

/** The shop's first screen. */
@Component({ selector: 'qv-home', templateUrl: './home.html' })
export class HomeCtrl {
  protected readonly name = document.title;
}
