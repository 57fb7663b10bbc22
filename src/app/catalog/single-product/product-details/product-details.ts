import { Component, computed, inject, input } from '@angular/core';
import type { Product } from '../../../product/product';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { nutritionFacts } from '../nutrition';
import { detailSections, measure } from './sections';

/** Makers' data that is right for the American table, too. */
const IN_TABLE = 3;

/** A row of the nutrition label; one that is part of the row above stands further in. */
const ROWS = [
  { key: 'totalFat', title: 'Total fat' },
  { key: 'saturatedFat', title: 'Saturated fat', isPart: true },
  { key: 'transFat', title: 'Trans fat', isPart: true },
  { key: 'polyunsaturatedFat', title: 'Polyunsaturated fat', isPart: true },
  { key: 'monounsaturatedFat', title: 'Monounsaturated fat', isPart: true },
  { key: 'cholesterol', title: 'Cholesterol' },
  { key: 'sodium', title: 'Sodium' },
  { key: 'totalCarbohydrates', title: 'Total carbohydrate' },
  { key: 'dietaryFiber', title: 'Dietary fiber', isPart: true },
  { key: 'sugars', title: 'Sugars', isPart: true },
  { key: 'protein', title: 'Protein' },
];

/** Given as shares of a day's need. */
const VITAMINS = [
  { key: 'vitaminA', title: 'Vitamin A' },
  { key: 'vitaminC', title: 'Vitamin C' },
  { key: 'calcium', title: 'Calcium' },
  { key: 'iron', title: 'Iron' },
];

/** What is in a product and what its makers say of it. */
@Component({
  selector: 'product-details',
  imports: [FILTERS],
  templateUrl: './product-details.html',
  styleUrl: './product-details.scss',
})
export class ProductDetails {
  private readonly config = inject(Config);
  readonly product = input.required<Product>();
  readonly isLarge = input(false);

  protected readonly measure = measure;
  protected readonly sections = computed(() => detailSections(this.product(), this.isLarge()));
  protected readonly table = computed(() => {
    const { nutritionValues, dataEnrichmentTypeId } = this.product();
    if (this.config.isUs && dataEnrichmentTypeId !== IN_TABLE) return undefined;
    return nutritionValues?.values?.length ? nutritionValues : undefined;
  });
  protected readonly facts = computed(() => nutritionFacts(this.product()));
  /** What isn't known isn't said to be 0. */
  protected readonly rows = computed(() => ROWS.filter(({ key }) => this.facts()[key]));
  protected readonly vitamins = computed(() => VITAMINS.filter(({ key }) => this.facts()[key]));

  /** What the retailer says below every product; markup. */
  protected get message(): string | undefined {
    const { retailer, language } = this.config;
    return retailer?.productPageMessages?.find(({ languageId }) => languageId === language.id)?.text;
  }
}
