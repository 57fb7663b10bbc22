import { Component } from '@angular/core';
import { NoResultsMessage } from '../../app/catalog/lists/no-results-message';
import type { HomePageComponent } from '../../app/catalog/home/home-component';
import { QvMobileCarousel } from '../../app/catalog/home/mobile-carousel/mobile-carousel';
import { QvBarcode } from '../../app/frame/widgets/barcode';
import { QvFileInput } from '../../app/frame/widgets/file-input';
import { QvInput } from '../../app/frame/widgets/input';
import { QvOutOfView } from '../../app/frame/widgets/out-of-view';
import { QvRadioOptions } from '../../app/frame/widgets/radio-options';
import { Ribbon } from '../../app/frame/widgets/ribbon';
import { QvStickyActions } from '../../app/frame/widgets/sticky-actions';

const picture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><circle cx="4.5" cy="4.5" r="4" fill="${color}"/></svg>`)}`;

const shortcuts = (id: number, isPlaceOnTop: boolean, ...names: string[]): { data: HomePageComponent } => ({
  data: {
    id,
    typeId: 7,
    isPlaceOnTop,
    backgroundColor: '#fff8ea',
    mainColor: '#5b3b00',
    items: names.map(name => ({ href: '/', names: { 2: { name, imageResourceUrl: picture('orange') } } })),
  },
});

/** Shows the widgets for layout and forms, for the browser tests. */
@Component({
  selector: 'test-look',
  imports: [
    NoResultsMessage,
    QvBarcode,
    QvFileInput,
    QvInput,
    QvMobileCarousel,
    QvOutOfView,
    QvRadioOptions,
    QvStickyActions,
    Ribbon,
  ],
  template: `
    <section id="shortcuts">
      <qv-mobile-carousel [qvModel]="shortcuts" />
      <qv-mobile-carousel [qvModel]="shortcuts" [qvShowTop]="true" />
    </section>
    <section id="form">
      <qv-radio-options [options]="options" [(qvModel)]="option" [label]="label" />
      <qv-input>
        <label for="first">First name</label>
        <input id="first" />
      </qv-input>
      <qv-input>
        <label for="last">Last name, as it stands on your membership card</label>
        <input id="last" value="Levi" />
      </qv-input>
      <qv-file-input [(qvModel)]="file" />
      <qv-barcode text="7290000066318" />
    </section>
    <section id="video" class="card" qvOutOfView (qvOutOfViewAction)="left = left + 1">
      <ribbon [imagePath]="white" ribbonName="Video" />
      <img [attr.errSrc]="white" src="data:,none" alt="Video" width="64" height="64" />
      <output>{{ left }}</output>
    </section>
    <no-results-message message="Sorry,<br>We couldn't find any products" [selectedFiltersLength]="2" />
    <section id="sticky">
      <div class="product">
        <p>A product with much to read</p>
        <div qvStickyActions><button class="button wide">Add to cart</button></div>
        <p>What others say</p>
      </div>
    </section>
  `,
  styles: `
    section {
      display: grid;
      gap: var(--s4);
      padding: var(--s4);
    }

    #shortcuts {
      padding-inline: 0;
    }

    #video {
      position: relative;
      margin: var(--s4);
      padding-block-start: 48px;
    }

    #sticky {
      height: 300px;
      overflow: auto;

      p {
        height: 600px;
      }
    }
  `,
})
export class Look {
  protected readonly shortcuts = [
    shortcuts(1, false, 'Fruit', 'Vegetables', 'Bakery', 'Dairy'),
    shortcuts(2, true, 'Special offers', 'Fruit', 'Vegetables of the season', 'Bakery', 'Dairy', 'Frozen'),
  ];
  protected readonly options = ['Delivery', 'Pickup', 'Express delivery'].map(id => ({ id }));
  protected option = this.options[0];
  protected readonly label = (option: { id: string }) => option.id;
  protected file: File | null = null;
  protected readonly white = picture('white');
  protected left = 0;
}
