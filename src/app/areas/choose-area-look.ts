/** Loads the choose-area dialog, in the advanced design if the retailer uses it. */
export const loadChooseArea = (isAdvanced: boolean) =>
  isAdvanced
    ? import('./choose-area-advanced/choose-area-advanced').then(m => m.ChooseAreaAdvanced)
    : import('./choose-area/choose-area').then(m => m.ChooseArea);
