import { Component, computed, inject, input } from '@angular/core';
import type { Product } from '../../../product/product';
import { Config } from '../../../frame/config/config';
import { FILTERS } from '../../../frame/filters/filters';
import { nutritionFacts } from '../nutrition';
import { detailSections, measureText } from './sections';

/**
 * American shops list the nutrition facts of `ROWS` instead of the product's own nutrition table. Products with this
 * `dataEnrichmentTypeId` are the exception.
 */
const IN_TABLE = 3;

/** The rows of the nutrition facts. Those with `isPart` are indented, as parts of the fat or the carbohydrates. */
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

/** Vitamins and minerals. Their values are percentages of the recommended daily amount. */
const VITAMINS = [
  { key: 'vitaminA', title: 'Vitamin A' },
  { key: 'vitaminC', title: 'Vitamin C' },
  { key: 'calcium', title: 'Calcium' },
  { key: 'iron', title: 'Iron' },
];

/** The nutrition facts, the ingredients and other details of a product. */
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

  protected readonly measure = measureText;
  protected readonly sections = computed(() => detailSections(this.product(), this.isLarge()));
  protected readonly table = computed(() => {
    const { nutritionValues, dataEnrichmentTypeId } = this.product();
    if (this.config.isUs && dataEnrichmentTypeId !== IN_TABLE) return undefined;
    return nutritionValues?.values?.length ? nutritionValues : undefined;
  });
  protected readonly facts = computed(() => nutritionFacts(this.product()));
  /** Leaves out facts that the data don't contain, instead of showing 0. */
  protected readonly rows = computed(() => ROWS.filter(({ key }) => this.facts()[key]));
  protected readonly vitamins = computed(() => VITAMINS.filter(({ key }) => this.facts()[key]));

  /** The retailer's message below every product, as HTML. */
  protected get retailerMessage(): string | undefined {
    const { retailer, language } = this.config;
    return retailer?.productPageMessages?.find(({ languageId }) => languageId === language.id)?.text;
  }
}
