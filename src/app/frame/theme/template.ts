/** The retailer's colours and fonts. The start page brings --theme-ink, which white text can be read on. */
export const TEMPLATE = `
:root {
  --theme-color: "{{color}}";
  --theme-soft: var(--shade-50);
  --regular-font: "{{regularFont}}";
}
`;
