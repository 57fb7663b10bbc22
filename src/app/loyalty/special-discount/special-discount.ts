import { Component, OnInit, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { PersonField } from '../../account/person-field';
import { User } from '../../account/user';
import { USER_ERRORS } from '../../account/enums';
import { Api } from '../../frame/api/api';
import type { ApiOptions } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { Root } from '../../frame/root';
import { task } from '../../frame/task';
import { FORM } from '../../frame/widgets/checked';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { PageTitle } from '../../frame/widgets/page-title';

/** The response with an employee's discount card, or with the reason why there is none. */
interface EmployeeDiscountCard {
  cardId?: string | number;
  name?: string;
  /** In percent. */
  discount?: number;
  clubName?: string;
  obligoRemaining?: number;
  obligoTotal?: number;
  error?: string;
}

/** The screen on which the retailer's employees see their discount card. */
@Component({
  selector: 'qv-special-discount',
  imports: [FILTERS, FORM, LoadFailed, PageTitle, PersonField],
  templateUrl: './special-discount.html',
  styleUrl: './special-discount.scss',
})
export class SpecialDiscountCtrl implements OnInit {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  protected received = false;
  protected error = '';
  protected userData: EmployeeDiscountCard = {};
  protected personalId = '';
  protected discountClubCardId?: string | number | null;

  constructor() {
    inject(Root).title = 'Employee Discount';
  }

  async ngOnInit(): Promise<void> {
    await this.config.waitForInit();
    if (!this.config.retailer?.settings.discountClubActive) return void this.state.go('app.home');
    await this.readCard();
  }

  protected readonly readCard = task(async () => {
    const { id, discountClubCardId } = await this.user.getUserSettings(true, { hideError: true });
    if (!id) throw USER_ERRORS.NOT_KNOWN;
    if (discountClubCardId) await this.requestCard('get-user', {}, { ownLoading: true });
    this.received = true;
  });

  protected readonly connect = task(async () => {
    await this.requestCard('connect-user', { personalId: this.personalId });
  });

  private async requestCard(action: string, params: Record<string, string>, options?: ApiOptions): Promise<void> {
    const url = `/v2/retailers/:rid/users/:uid/special-discount/${action}`;
    const card = await this.api.request<EmployeeDiscountCard>({ method: 'POST', url, params }, options);
    this.discountClubCardId = card.cardId;
    if (card.cardId) this.userData = card;
    else this.error = translate(card.error || 'Employee discount account not found');
  }
}
