import { Component, DestroyRef, ElementRef, OnInit, afterNextRender, inject, input } from '@angular/core';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import { Cart } from '../../cart/cart';
import type { Product, ProductImage, ProductPropertyValue } from '../../product/product';
import type { CartLine } from '../../cart/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { restoreScrollOnBack } from '../../frame/dialogs/keep-scrolled';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { ignoreQuickTaps } from '../../frame/dialogs/second-tap';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { name } from '../../frame/filters/name';
import { salePrice } from '../../product/filters';
import { QvIcon } from '../../frame/icons/icon';
import { IMAGES_PATHS } from '../../frame/images';
import { tryParseJson } from '../../frame/json';
import { quietly } from '../../frame/quietly';
import { IconButton } from '../../frame/widgets/icon-button';
import { QvStickyActions } from '../../frame/widgets/sticky-actions';
import { CATEGORIES_TYPES, IMAGE_TYPES, PRODUCT_TAG_ID, PRODUCT_TAG_TYPES } from '../../product/enums';
import type { ListContext } from '../../product/list-context';
import { ProductDialog } from '../../product/product-dialog';
import { ProductTagRelation, isProductTagRelationActive } from '../../product/product-tag';
import { ProductTagPipe } from '../../product/product-tags';
import { ProductList } from '../lists/product-list/product-list';
import { Products } from '../lists/products';
import { PRODUCT_PARTS } from '../product-parts';
import { AddToList } from '../shopping-lists/add-to-list';
import { estimatedWeight, isSoldEitherWay, soldByInLists } from '../../product/sale-unit';
import type { Special } from '../../product/special';
import { QvSpecialDisclaimer } from '../specials/special-disclaimer';
import { specialEndDate, specialName } from '../../product/special-texts';
import { Replacements } from '../../cart/replacements';
import { isEnableSuggestion, isShowOutOfStock } from '../../cart/stock';
import { Tree } from '../categories/tree';
import { sortedPictures } from './pictures';
import { PRICING, PricingMethod, pricingMethods } from './pricing';
import { ProductDetails } from './product-details/product-details';
import { SimilarProducts, SimilarProductsFinder } from './similar-products';

declare module '../../frame/events' {
  interface AppEvents {
    'productPage.open': { product: Product; itemsData?: ListContext };
  }
}

/** All details of one product, and the controls that add it to the cart. */
@Component({
  selector: 'product-page',
  imports: [
    FILTERS,
    IconButton,
    PRODUCT_PARTS,
    ProductDetails,
    ProductList,
    ProductTagPipe,
    QvIcon,
    QvSpecialDisclaimer,
    QvStickyActions,
  ],
  templateUrl: './product-page.html',
  styleUrl: './product-page.scss',
  host: { class: 'product' },
})
export class ProductPage implements OnInit {
  private readonly addToList = inject(AddToList);
  private readonly cart = inject(Cart);
  private readonly dataLayer = inject(DataLayer);
  private readonly design = inject(MDesign);
  private readonly destroyed = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(Events);
  private readonly productDialog = inject(ProductDialog);
  private readonly products = inject(Products);
  private readonly replacements = inject(Replacements);
  private readonly similarProducts = inject(SimilarProductsFinder);
  private readonly tree = inject(Tree);
  protected readonly config = inject(Config);

  readonly product = input.required<Product>();
  readonly menuProduct = input(false);

  protected readonly express = PRODUCT_TAG_ID.EXPRESS_DELIVERY;
  protected readonly estimate = estimatedWeight;
  protected readonly isEitherWay = isSoldEitherWay;
  protected readonly specialName = specialName;
  protected readonly specialEnd = specialEndDate;

  protected images: ProductImage[] = [];
  protected has360Image = false;
  protected isLarge = false;
  /**
   * Whether the page has been painted once. The details in its lower part are added only after that, so that the upper
   * part appears sooner.
   */
  protected isPainted = false;
  protected isPack = false;
  protected methods: { val: PricingMethod; text: string }[] = [];
  protected productOffers: Special[] = [];
  protected productTags: ProductTagRelation[] = [];
  protected selectedPropertyValueId?: number;
  protected showProductPropertyError = false;
  /** The products before and after this one in the screen's list. Undefined if there are none. */
  protected previous?: Product;
  protected next?: Product;
  protected similar?: SimilarProducts;
  /** Id of the heading, which is also the name of the dialog for screen readers. */
  protected readonly nameId = `${inject(OpenDialog).id}-title`;

  constructor() {
    restoreScrollOnBack(() => this.element);
    afterNextRender(() => requestAnimationFrame(() => setTimeout(() => (this.isPainted = true))));
  }

  ngOnInit(): void {
    const product = this.product();
    const { branch, productTagsData = [] } = product;
    // If a case costs the same as a single unit, `isTwoModes` switches the product to cases. Tiles also do this, but a
    // shopper who follows a link to the product hasn't seen its tile.
    this.products.productsEditContext().isTwoModes(product);
    this.cart.getProductsWithReplacements([product]);
    const selectValueFromCart = () => (this.selectedPropertyValueId ??= this.propertyValueInCart);
    selectValueFromCart();
    // After a reload, the page may open before the cart is loaded.
    this.events.on('cart.lines.add', selectValueFromCart, this.destroyed);

    this.images = sortedPictures(product);
    this.has360Image = this.images.some(({ typeId }) => typeId === IMAGE_TYPES.IMAGE360);
    this.methods = branch ? pricingMethods(product) : [];
    this.isPack = !!branch?.packQuantity && !product.isCaseMode;
    this.productOffers = branch?.specials?.filter(each => !each.isCoupon || this.config.showCouponsSpecials) ?? [];
    this.productTags = productTagsData.filter(
      tag => isProductTagRelationActive(tag) && tag.typeId !== PRODUCT_TAG_TYPES.LANDING_PAGE,
    );
    const { previous, next, realIndex = 0 } = product.itemsData ?? {};
    this.previous = previous?.(realIndex);
    this.next = next?.(realIndex);
    void this.loadTypeAndSimilar(product);
    this.reportView(product);
  }

  private async loadTypeAndSimilar(product: Product): Promise<void> {
    const type = this.tree.getCategoryActualTypeByProductData(product);
    quietly(type.then(found => (this.isLarge = found === CATEGORIES_TYPES.LARGE_ITEMS)));
    const similar = await this.similarProducts.find(product).catch(() => ({ total: 0, products: [], title: '' }));
    if (this.menuProduct()) {
      for (const each of similar.products) each.image = { url: IMAGES_PATHS.RESTAURANT_MENU_ITEM_ICON };
    }
    this.similar = similar;
  }

  private reportView(product: Product): void {
    const products = [product];
    this.dataLayer.push(EVENTS.SELECT_ITEM, { products });
    this.dataLayer.recordButtonClick('Open Product Page');
    this.dataLayer.push(EVENTS.VIEW_ITEM, { products });
    this.events.emit('productPage.open', { product, itemsData: product.itemsData });
  }

  /**
   * The product's line in the cart. Cases and single units have separate lines. This is the one for what the shopper
   * has chosen on this page.
   */
  protected get cartLine(): CartLine | undefined {
    const line = this.cart.getProductLine(this.product());
    return line?.removed ? undefined : line;
  }

  protected get isOutOfStock(): boolean {
    return isShowOutOfStock(this.product());
  }

  protected get hasReplacement(): boolean {
    return !!isEnableSuggestion(this.product());
  }

  protected get property() {
    return this.product().productProperties?.[0];
  }

  protected get pricingMethod(): PricingMethod {
    if (this.product().isCaseMode) return PRICING.CASE;
    return this.isPack ? PRICING.PACK : PRICING.SINGLE;
  }

  /** The sale price. 0 if there is none, or if a pack is chosen. */
  protected get salePriceForView(): number {
    const product = this.product();
    return this.isPack ? 0 : (salePrice(product, product.isCaseMode) ?? 0);
  }

  /** Where the product is in the branch, if the retailer shows this. */
  protected get aisle(): string | undefined {
    const isShown = this.config.retailer?.settings.showInStoreProductLocation;
    return isShown ? this.product().branch?.aisleName : undefined;
  }

  /** The country of origin as the retailer's tills know it. Empty if it is unknown or not shown. */
  protected get originCountry(): string {
    const { retailer, language } = this.config;
    const countries = this.product().branch?.countryOfOrigin;
    if (!countries || !retailer?.settings.isAgProductsOriginFromPOSActive) return '';
    return (countries[language.id] || countries[retailer!.languageId!] || '').toUpperCase();
  }

  protected get originLegalText(): string {
    const { isAgProductsOriginLegalTextActive, agProductsOriginLegalText } = this.config.retailer!.settings;
    if (!isAgProductsOriginLegalTextActive) return '';
    const texts = tryParseJson<Record<number, string>>(agProductsOriginLegalText, {});
    return texts[this.config.language.id] || 'origin_country_legal_text';
  }

  protected toggle(method: PricingMethod): void {
    this.isPack = method === PRICING.PACK;
    this.product().isCaseMode = method === PRICING.CASE;
  }

  protected onPropertyValueChanged(id: number): void {
    this.showProductPropertyError = false;
    this.selectedPropertyValueId = id;
    const { cartLine } = this;
    if (!cartLine) return;
    cartLine.productPropertyValue = this.selectedPropertyValue;
    cartLine.productPropertyValueId = id;
    this.cart.productPropertyValueChanged(cartLine);
  }

  private get propertyValueInCart(): number | undefined {
    const chosen = this.cartLine?.productPropertyValue?.id ?? this.cartLine?.productPropertyValueId;
    return this.property?.values.find(({ id }) => id === chosen)?.id;
  }

  private get selectedPropertyValue(): ProductPropertyValue | undefined {
    const { property } = this;
    const value = property?.values.find(({ id }) => id === this.selectedPropertyValueId);
    return value && { ...value, propertyNames: property!.names };
  }

  /**
   * Returns whether the shopper still has to choose the product's property, such as its cut. If so, shows an error and
   * moves the focus to the field.
   */
  private markMissingProperty(): boolean {
    if (!this.property?.id || this.selectedPropertyValue) return false;
    this.showProductPropertyError = true;
    const choice = this.element.querySelector<HTMLElement>('.property select');
    choice?.scrollIntoView({ block: 'center' });
    choice?.focus({ preventScroll: true });
    return true;
  }

  protected openAddToShoplist(): void {
    if (this.markMissingProperty()) return;
    const product = this.product();
    // If the product isn't in the cart, adds 1 to the list: one piece, or, if lists store the product by weight, one
    // kilogram or pound.
    const { quantity = 1, soldBy = soldByInLists(product), comments = '' } = this.cartLine ?? {};
    const productPropertyValueId = this.selectedPropertyValueId;
    const line = { product, quantity, soldBy, comments, isCase: product.isCaseMode, productPropertyValueId };
    void this.addToList.chooseListAndAdd(line, this.destroyed);
  }

  protected async addToCart(): Promise<void> {
    const product = this.product();
    const { selectedPropertyValue } = this;
    if (this.markMissingProperty()) return;
    const line = {
      product,
      isCase: product.isCaseMode,
      quantity: this.isPack ? product.branch?.packQuantity : this.replacements.replacementQuantity(product),
      ...(selectedPropertyValue && {
        productPropertyValue: selectedPropertyValue,
        productPropertyValueId: selectedPropertyValue.id,
      }),
    };
    if (this.cart.checkHeavyLimitBeforeAddLine(line)) return;
    // The stepper replaces the button, so a second quick tap would change the quantity.
    ignoreQuickTaps();
    await this.cart.addLine(line, product.soldBy, { source: 'ProductPage' });
    void this.cart.removeOOS(product);
    setTimeout(() => this.element.querySelector<HTMLElement>(':scope > .actions .action-increase')?.focus());
  }

  protected comment(event: Event): void {
    void this.cart.comment(this.cartLine!, event);
  }

  protected imagesDialog(targetEvent: Event, is360Mode = false): void {
    const load = () => import('./product-images/product-images').then(m => m.ProductImagesDialogCtrl);
    const inputs = { images: this.images, is360Mode, name: name(this.product().names, 'long') };
    quietly(this.design.dialog({ load, inputs, multiple: true, fullscreen: true, targetEvent }));
  }

  protected openNeighbour(neighbour?: Product): void {
    if (neighbour) quietly(this.productDialog.goToProductDialog(neighbour));
  }

  protected close(): void {
    void this.productDialog.close();
  }
}
