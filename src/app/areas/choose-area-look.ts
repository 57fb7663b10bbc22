/** The choose-area dialog in the look that the retailer wants. */
export const loadChooseArea = (isAdvanced: boolean) =>
  isAdvanced
    ? import('./choose-area-advanced/choose-area-advanced').then(m => m.ChooseAreaAdvanced)
    : import('./choose-area/choose-area').then(m => m.ChooseArea);
