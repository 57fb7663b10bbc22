/** The template for the retailer's fonts and pale colour. The start page sets the other colours. */
export const TEMPLATE = `
:root {
  --theme-soft: color-mix(in srgb, var(--theme-ground) 10%, #fff);
  --regular-font: "{{regularFont}}";
}
`;
