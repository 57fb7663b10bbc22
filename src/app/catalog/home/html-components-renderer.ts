/** A part of a web page that the retailer has written. */
export interface WebPageComponent {
  /** 1 is text, 2 a picture, 3 markup. */
  type: number;
  /** The text, the markup, or the picture's URL. */
  value: string;
  backgroundColor?: string;
  /** The margin on each side, in pixels. */
  spacing?: number;
}

const IMAGE = 2;
const MARKUP = [1, 3];

/** Returns the HTML of all parts together. Show it with the `trustHtml` pipe, which removes unsafe markup. */
export const generateHtml = (components: readonly WebPageComponent[]): string =>
  components.map(renderComponent).join('');

function renderComponent({ type, value, backgroundColor, spacing }: WebPageComponent): string {
  const isImage = type === IMAGE;
  if (!isImage && !MARKUP.includes(type)) {
    throw new Error(`[qv-html-components-generator]: Unknown component type ${type}.`);
  }
  // Builds the element in a separate document, where nothing loads or runs before unsafe markup has been removed.
  const element = document.implementation.createHTMLDocument('').createElement(isImage ? 'img' : 'div');
  const margin = spacing || 0;
  const width = isImage ? `max-width: calc(100% - ${2 * margin}px);` : '';
  const style = `background-color: ${backgroundColor};margin: ${margin}px;${width}`;
  element.setAttribute('style', style);
  if (isImage) element.setAttribute('src', value);
  else element.innerHTML = value;
  return element.outerHTML;
}
