import type { NutritionFact, Product } from '../../product/product';

/** Recommended daily amounts for an adult, in the units that the product data use. */
const DAILY: Record<string, number> = {
  totalFat: 65,
  saturatedFat: 20,
  transFat: 20,
  cholesterol: 300,
  sodium: 2400,
  totalCarbohydrates: 300,
  dietaryFiber: 25,
};

/** Facts that are in grams if the product data contain no unit. */
const IN_GRAMS = ['saturatedFat', 'transFat', 'dietaryFiber', 'sugars'];

/** A nutrition fact. `dailyVal` is its percentage of the recommended daily amount, if there is one. */
export type ShownFact = NutritionFact & { dailyVal?: string };

/** Returns the product's nutrition facts by name, such as `totalFat`. */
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
