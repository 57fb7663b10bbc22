import { CONTENT_HOST } from '../../frame/content-host';

/** Creates the content of the pin's popup. */
export function formatPopupContent(address: string): HTMLElement {
  const popup = document.createElement('div');
  popup.style.cssText = 'display: flex; gap: 8px; align-items: center; text-align: start';
  const marker = Object.assign(new Image(16, 16), {
    src: CONTENT_HOST + '/global/mobile/images/icons/small-gg-map-marker.svg',
    alt: 'Small Google Map Marker',
  });
  const text = document.createElement('p');
  text.textContent = address;
  popup.append(marker, text);
  return popup;
}
