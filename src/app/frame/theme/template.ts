/**
 * The template for the retailer's colours and fonts. `--theme-ink`, on which white text is readable, isn't here,
 * because the start page sets it.
 */
export const TEMPLATE = `
:root {
  --theme-color: "{{color}}";
  --theme-soft: var(--shade-50);
  --regular-font: "{{regularFont}}";
}
`;
