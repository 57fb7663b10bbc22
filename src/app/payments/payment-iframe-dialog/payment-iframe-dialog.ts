import { AfterViewInit, Component, DestroyRef, ElementRef, OnInit, inject, input, viewChild } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';
import { Loading } from '../../frame/api/loading';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import { MDesign } from '../../frame/dialogs/m-design';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { Events } from '../../frame/events';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { TrustHtmlPipe } from '../../frame/filters/trust-html';
import { tryParseJson } from '../../frame/json';
import { Address } from '../../frame/routing/address';
import type { LoyaltyClientConfig } from '../../loyalty/types';
import { PAYMENT_METHODS, type PaymentMethodId } from '../methods';
import { showPaymentErrorDialog } from '../payment-errors';
import { paymentMethod } from '../payment-method';

const { CREDIT_CARD, EBT, MAX_GIFT_CARD, FINITI } = PAYMENT_METHODS.IDS;
const CARD_NAME = '{Gift card name}';

export interface IFrameOptions {
  /** URL of the page. It may contain the login token and a CVV, so never log it. */
  url: string;
  paymentMethodId: PaymentMethodId;
  /** Whether the shopper adds a card on the page. Otherwise, they pay there. */
  isAddCard: boolean;
  /** Whether the page has its own cancel button, so that the dialog needs none once the page has loaded. */
  isHideCancelIconBtn?: boolean;
  /** Whether the new card belongs to a loyalty club: to `club`, or else to the retailer's main club. */
  isLoyalty?: boolean;
  club?: LoyaltyClientConfig;
}

interface Failure {
  status?: number;
  error?: string;
}

interface Titles {
  externalCardTitle?: string;
  externalCardSubtitle?: string;
}

/**
 * Shows a page for card data in a frame. The frame is hidden at first, because it may begin with a page of the back end
 * that only redirects.
 */
@Component({
  selector: 'qv-payment-iframe-dialog',
  imports: [QvDialog, TranslatePipe, TrustHtmlPipe],
  templateUrl: './payment-iframe-dialog.html',
  styleUrl: './payment-iframe-dialog.scss',
})
export class PaymentIFrameDialogCtrl implements OnInit, AfterViewInit {
  private readonly address = inject(Address);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly dialog = inject(OpenDialog);
  private readonly destroyed = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly loading = inject(Loading);
  private readonly retailer = inject(Retailer);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly frame = viewChild.required<ElementRef<HTMLIFrameElement>>('frame');
  private lowerLoading?: () => void;
  private timeout?: ReturnType<typeof setTimeout>;
  private pages = 0;

  readonly options = input.required<IFrameOptions>();
  /** Resolves when the shopper is done with the page, which closes the dialog. */
  readonly finished = input.required<Promise<void>>();

  protected iFrameUrl!: SafeResourceUrl;
  protected iFrameLoaded = false;
  /** Whether the page has reported that it has loaded. Until then, the frame may show an error page of the browser. */
  protected hasCome = false;
  protected titles: Titles = {};
  protected club?: { form?: string; register?: string; url?: string };
  protected readonly cancel = () => this.dialog.cancel();

  ngOnInit(): void {
    this.address.addFrameEntry();
    this.destroyed.onDestroy(this.address.onPopState(() => this.cancel()));
    const { url, paymentMethodId, isAddCard, isLoyalty, club } = this.options();
    this.iFrameUrl = this.sanitizer.bypassSecurityTrustResourceUrl(url);
    this.titles = this.getTitles();
    const { text, url: urls } = club ?? this.config.retailer?.loyaltyClubDriver?.clientConfig ?? {};
    if (isLoyalty && isAddCard && paymentMethodId === CREDIT_CARD) {
      this.club = { form: text?.loyaltyFormText, register: text?.registerClubText, url: urls?.registrationUrl };
    }
    void this.finished().then(() => this.dialog.hide());
  }

  ngAfterViewInit(): void {
    this.lowerLoading = this.loading.showLoading(null);
    this.timeout = setTimeout(() => this.show(), 60_000);
    const showLoadedPage = () => {
      this.hasCome = true;
      this.show();
    };
    this.events.on('init_cart_iframe_redirect.loaded', showLoadedPage, this.destroyed);
    this.events.on('init_cart_iframe_redirect.finished', showLoadedPage, this.destroyed);
    this.destroyed.onDestroy(() => {
      this.hideLoading();
      // Waits until the frame is removed together with the dialog.
      queueMicrotask(() => this.address.leaveFrameEntries(this.pages));
    });
  }

  /**
   * Called for every page that loads in the frame. Makes the frame visible, unless it contains a page of the back end
   * without an error. Such a page probably only redirects to the page for card data.
   */
  protected async showUnlessRedirecting(): Promise<void> {
    // The frame also loads an empty page, before it gets its URL. That one doesn't count.
    if (this.pageOrigin() !== 'null') this.pages++;
    const domain = await this.retailer.getRetailerMainDomain();
    const origin = this.pageOrigin();
    const own = domain === '/' ? location.origin : domain;
    if (!origin || (origin.startsWith('http') && !origin.startsWith(own)) || this.failure) this.show();
  }

  /** Returns the origin of the page in the frame, or undefined if it belongs to another site. */
  private pageOrigin(): string | undefined {
    try {
      return this.frame().nativeElement.contentWindow?.location.origin;
    } catch {
      return undefined;
    }
  }

  private show(): void {
    if (this.iFrameLoaded) return;
    this.iFrameLoaded = true;
    this.hideLoading();
    const frame = this.frame().nativeElement;
    const { failure } = this;
    if (failure) {
      this.dialog.hide();
      void showPaymentErrorDialog(this.design, failure);
    }
    if (document.activeElement === frame) frame.blur();
  }

  /** The error that the frame shows if the back end has sent an error instead of the page for an EBT card. */
  private get failure(): Failure | undefined {
    if (this.options().paymentMethodId !== EBT) return undefined;
    const texts = this.frame().nativeElement.contentDocument?.querySelectorAll('pre') ?? [];
    const answers = [...texts].map(({ textContent }) => tryParseJson<Failure>(textContent, {}));
    return answers.find(({ error, status }) => error || status === 500);
  }

  private hideLoading(): void {
    clearTimeout(this.timeout);
    this.lowerLoading?.();
    this.lowerLoading = undefined;
  }

  private getTitles(): Titles {
    const { paymentMethodId, isAddCard } = this.options();
    const { culture } = this.config.language;
    const settings = this.config.retailer?.settings;
    const texts = (setting?: string) => tryParseJson<Partial<Record<string, Titles>>>(setting, {})[culture];
    switch (paymentMethodId) {
      case CREDIT_CARD: {
        const { externalCardTitle, externalCardSubtitle } = texts(settings?.creditCardDisplay) ?? {};
        const title = externalCardTitle || translate('Add your credit card');
        return { externalCardTitle: isAddCard ? title : undefined, externalCardSubtitle };
      }
      case EBT:
        return { externalCardTitle: isAddCard ? translate('Add your EBT card') : undefined };
      case MAX_GIFT_CARD:
      case FINITI: {
        const own = texts(settings?.giftCardDisplay);
        if (!own) return {};
        const name = translate(paymentMethod(paymentMethodId));
        const title = own.externalCardTitle || translate(CARD_NAME);
        return { ...own, externalCardTitle: title.replaceAll(CARD_NAME, () => name) };
      }
      default:
        return {};
    }
  }
}
