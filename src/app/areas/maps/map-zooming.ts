import { Component, model } from '@angular/core';
import { FormsModule } from '@angular/forms';

/** A slider for the zoom of a map. No screen uses this component yet. */
@Component({
  selector: 'map-zooming',
  imports: [FormsModule],
  template: '<input type="range" id="red-slider" aria-label="red" min="0" max="16" [(ngModel)]="zoo" />',
})
export class MapZooming {
  readonly zoo = model(0);
}
