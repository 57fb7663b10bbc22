/** The retailer's colours and fonts. */
export const TEMPLATE = `
:root {
  --theme-color: "{{color}}";
  --theme-ink: "{{ink}}";
  --theme-dark: "{{color-#000000-87}}";
  --theme-soft: var(--shade-50);
  --regular-font: "{{regularFont}}";
}
`;
