/** The retailer's colours and fonts, and what the control kit takes from them. */
export const TEMPLATE = `
:root {
  --theme-color: "{{color}}";
  --theme-ink: "{{ink}}";
  --theme-dark: "{{color-#000000-87}}";
  --theme-soft: "{{color-#ffffff-10}}";
  --theme-pale: "{{color-#ffffff-20}}";
  --theme-line: "{{color-#ffffff-45}}";
  --theme-veil: "{{color-12}}";
  --light-font: "{{lightFont}}";
  --regular-font: "{{regularFont}}";

  --mat-sys-primary: var(--shade-900);
  --mat-sys-primary-container: var(--shade-100);
  --mat-sys-secondary-container: var(--shade-50);
  --mat-sys-on-secondary-container: "{{ink}}";
}
`;
