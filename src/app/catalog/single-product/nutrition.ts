import type { NutritionFact, Product } from '../../product/product';

/** What an adult should have in a day, in the unit in which products state it. */
const DAILY: Record<string, number> = {
  totalFat: 65,
  saturatedFat: 20,
  transFat: 20,
  cholesterol: 300,
  sodium: 2400,
  totalCarbohydrates: 300,
  dietaryFiber: 25,
};

/** Stated in grams, also where the data leaves the unit out. */
const IN_GRAMS = ['saturatedFat', 'transFat', 'dietaryFiber', 'sugars'];

/** A fact with its share of the day's amount, in percent, where there is such an amount. */
export type ShownFact = NutritionFact & { dailyVal?: string };

/** By name, such as `totalFat`. */
export function nutritionFacts({ nutritionFacts }: Product): Record<string, ShownFact> {
  return Object.fromEntries(
    (nutritionFacts ?? []).map(fact => {
      const { name } = fact.nutritionFact;
      const key = name.charAt(0).toLowerCase() + name.slice(1);
      const value = fact.value ?? 0;
      const dailyVal = key in DAILY ? String(Math.round((Number(value) / DAILY[key]) * 100) || 0) : undefined;
      const unitOfMeasure = fact.unitOfMeasure ?? (IN_GRAMS.includes(key) ? { names: { 2: 'g' } } : undefined);
      return [key, { ...fact, value, unitOfMeasure, dailyVal }];
    }),
  );
}
