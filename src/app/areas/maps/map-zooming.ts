import { Component, model } from '@angular/core';
import { FormsModule } from '@angular/forms';

/** No screen shows it: an editor of maps would. The zoom of a map as a slider. */
@Component({
  selector: 'map-zooming',
  imports: [FormsModule],
  template: '<input type="range" id="red-slider" aria-label="red" min="0" max="16" [(ngModel)]="zoo" />',
})
export class MapZooming {
  readonly zoo = model(0);
}
