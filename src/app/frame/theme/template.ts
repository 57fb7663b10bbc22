/** The template for the retailer's fonts and pale colour. The start page sets the other colours. */
export const TEMPLATE = `
:root {
  --theme-soft: var(--shade-50);
  --regular-font: "{{regularFont}}";
}
`;
