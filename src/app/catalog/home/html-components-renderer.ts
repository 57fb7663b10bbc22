/** A part of a page that the retailer wrote. */
export interface WebPageComponent {
  /** 1 text, 2 picture, 3 markup. */
  type: number;
  /** The text or markup, or the picture's address. */
  value: string;
  backgroundColor?: string;
  /** Around it, in pixels. */
  spacing?: number;
}

const IMAGE = 2;
const MARKUP = [1, 3];

/** One markup text of all of them, to be shown through `trustHtml`. */
export const generateHtml = (components: readonly WebPageComponent[]): string => components.map(render).join('');

function render({ type, value, backgroundColor, spacing }: WebPageComponent): string {
  const isImage = type === IMAGE;
  if (!isImage && !MARKUP.includes(type)) {
    throw new Error(`[qv-html-components-generator]: Unknown component type ${type}.`);
  }
  // In a document of its own nothing loads or runs before the markup has been made safe.
  const element = document.implementation.createHTMLDocument('').createElement(isImage ? 'img' : 'div');
  const margin = spacing || 0;
  const width = isImage ? `max-width: calc(100% - ${2 * margin}px);` : '';
  const style = `background-color: ${backgroundColor};margin: ${margin}px;${width}`;
  element.setAttribute('style', style);
  if (isImage) element.setAttribute('src', value);
  else element.innerHTML = value;
  return element.outerHTML;
}
