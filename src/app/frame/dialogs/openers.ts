import { Injectable, inject } from '@angular/core';
import { ExternalRegistrationIFrameDialog } from '../../account/external-registration-dialog';
import type { UserSettings } from '../../account/types';
import { User } from '../../account/user';
import { UserMigrationDialog } from '../../account/user-migration-dialog';
import type { Product } from '../../product/product';
import { extractHomeCarouselName } from '../../catalog/home/home-carousel-name';
import type { ListContext } from '../../product/list-context';
import type { PaymentError } from '../../checkout/payment-error-dialog/payment-error-dialog';
import { LoyaltyIFrameDialog } from '../../loyalty/loyalty-iframe-dialog';
import { Api } from '../api/api';
import { Config } from '../config/config';
import { Events } from '../events';
import { Root } from '../root';
import { MDesign } from './m-design';
import { QvDialogUrlManager } from './url-dialogs';

declare module '../events' {
  interface AppEvents {
    /** The dialog of a product opens; its id, where the opener has the product. */
    productPage: Product['id'] | undefined;
    closeProductPage: Record<string, never>;
  }
}

/** Opens the dialogs that many screens lead to. */
@Injectable({ providedIn: 'root' })
export class Openers {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly loyaltyFrame = inject(LoyaltyIFrameDialog);
  private readonly migration = inject(UserMigrationDialog);
  private readonly registration = inject(ExternalRegistrationIFrameDialog);
  private readonly root = inject(Root);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  private readonly user = inject(User);
  private noSlotsShown = false;

  /**
   * Opens a product by its record, its catalogue-wide id or the retailer's id. Without any it closes the dialog, of
   * which `emitClose` tells everyone.
   */
  async goToProductDialog(
    product?: Product | null,
    catalogProductId?: number | null,
    productId?: Product['id'] | null,
    emitClose = false,
    context?: ListContext,
  ): Promise<unknown> {
    if (product?.oosProduct) this.design.hide();
    if (!product && !catalogProductId && !productId) {
      if (emitClose) this.events.emit('closeProductPage', {});
      return this.urlDialogs.backClose();
    }
    if (product) {
      if (context?.source) context = { ...context, source: carouselName(context) };
      product.itemsData = { ...product.itemsData, ...context };
      this.urlDialogs.saveData('catalogProduct', product);
    }
    const catalogProduct = product ? product.productId : catalogProductId;
    this.events.emit('productPage', product?.id);
    return this.urlDialogs.setDialogParams(catalogProduct ? { catalogProduct } : { product: product?.id ?? productId });
  }

  /** Asks to log in or register. Settles when the dialog has closed, also after a login. */
  async goToLoginDialog(
    title?: string | null,
    subTitle?: string | null,
    retState?: string | null,
    retStateParams?: string | null,
    userConfirmationLogin?: boolean,
  ): Promise<unknown> {
    const external = this.config.retailer?.externalLoginSettings;
    if (external?.isActive) return this.openExternalLogin(external.registrationIframeURL ?? '');
    return this.urlDialogs.setDialogParams({
      loginOrRegister: 1,
      loginDialogTitle: title,
      loginDialogSubTitle: subTitle,
      loginDialogRetState: retState,
      loginDialogRetStateParams: retStateParams,
      userConfirmationLogin,
    });
  }

  goToRecipeDialog(recipe: number): Promise<unknown> {
    return this.urlDialogs.setDialogParams({ recipe });
  }

  async goToUserMigrationDialog(email?: string): Promise<unknown> {
    await this.urlDialogs.backClose();
    return this.migration.show(email);
  }

  /** The club's own page asks for consent, unless the shopper gave it in a registration just now. */
  async goToLoyaltyIFrameDialog(url: string, settings: UserSettings): Promise<unknown> {
    const { firstName, lastName, email, allowSendPromotions = false } = settings;
    const isUserConsentRequired = (localStorage.getItem('isFirstUserLogin') ?? 'false') === 'false';
    await this.urlDialogs.backClose();
    return this.loyaltyFrame.show(url, {
      retailerId: this.config.retailerId,
      sessionId: this.user.getUserLoginData()?.token,
      firstName,
      lastName,
      email,
      termsAgreement: !isUserConsentRequired,
      promoAgreement: !isUserConsentRequired && allowSendPromotions,
      isUserConsentRequired,
    });
  }

  /** Says that no delivery slot is free, once in a run unless forced, where the retailer has a text for that. */
  async showDeliveryNoAvailableSlotsPopup(force = false): Promise<void> {
    const { retailer, language } = this.config;
    const messages = retailer?.shippingNoAvailableSlotsMessages;
    if (!retailer?.settings.shippingNoAvailableSlotsPopupEnable || !Array.isArray(messages)) return;
    if (this.noSlotsShown && !force) return;
    const inLanguage = (id?: number) => messages.findLast(({ languageId }) => languageId === id);
    const message =
      inLanguage(language.id) ?? inLanguage(retailer.languageId) ?? messages.findLast(({ languageId }) => languageId);
    if (!message) return;
    if (!force) this.noSlotsShown = true;
    const load = () =>
      import('../../areas/delivery-no-slots-popup/delivery-no-slots-popup').then(m => m.DeliveryNoSlotsPopup);
    await this.design.dialog({ load, inputs: { title: message.title, text: message.text } }).catch(() => undefined);
  }

  /** Says why a card wasn't charged. */
  async showPaymentErrorDialog(error?: PaymentError): Promise<void> {
    const load = () =>
      import('../../checkout/payment-error-dialog/payment-error-dialog').then(m => m.PaymentErrorDialog);
    await this.design.dialog({ load, inputs: { error } }).catch(() => undefined);
  }

  private async openExternalLogin(url: string): Promise<void> {
    this.root.iframeIsReady = false;
    setTimeout(() => {
      if (this.root.iframeIsReady) return;
      this.root.iframeIsReady = true;
      this.api.request({ url: '/v2/retailers/:rid/global/iframe-failure' }).catch(() => undefined);
      void this.design.alert('iframe source not loaded');
    }, 5000);
    await this.urlDialogs.backClose();
    this.registration.show(url, { retailerId: this.config.retailerId }).catch(() => undefined);
  }
}

const carouselName = ({ source, componentType, componentPosition }: ListContext) =>
  extractHomeCarouselName(source, componentType, componentPosition);
