import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ChosenArea } from '../../../areas/chosen-area';
import { ChooseAreaDialog } from '../../../areas/choose-area-dialog';
import { Config } from '../../../frame/config/config';
import { onShopClock } from '../../../frame/config/shop-clock';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { WrittenPipe } from '../../../frame/filters/dates';
import { TranslatePipe } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { task } from '../../../frame/task';
import { whenOld } from '../../../frame/when-back';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import type { AddTicket, Draft } from '../../add-ticket';
import { keepDraft } from '../../draft';
import { fullName } from '../../full-name';
import { Tickets } from '../../tickets';
import type { Ticket, UserSettings } from '../../types';

/** Takes requests to the retailer's customer service, and shows the earlier ones with all that was said. */
@Component({
  selector: 'customer-service',
  imports: [FormsModule, LoadFailed, QvIcon, TranslatePipe, WrittenPipe],
  templateUrl: './customer-service.html',
  styleUrl: './customer-service.scss',
})
export class CustomerService implements OnInit {
  private readonly areas = inject(ChooseAreaDialog);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly service = inject(Tickets);
  readonly user = input.required<UserSettings>();

  /** The request that is being written. */
  protected contactUs: string = keepDraft('request', () => ({ text: this.contactUs })).text ?? '';
  protected tickets?: Ticket[];
  private openId?: number;
  /** Comments that are being written or couldn't be sent, by ticket. */
  private readonly drafts = new Map<number, Draft>();
  /** Tickets whose new comment is on its way. */
  protected readonly commenting = new Set<number>();

  constructor() {
    // The retailer may have answered.
    whenOld(async () => {
      this.tickets = await this.service.getUserTickets(true, { fireAndForgot: true });
    });
  }

  ngOnInit(): void {
    void this.loadTickets();
  }

  protected readonly loadTickets = task(async (getLastData?: true) => {
    this.tickets = await this.service.getUserTickets(getLastData);
  });

  protected isOpen({ id }: Ticket): boolean {
    return this.tickets!.length === 1 || this.openId === id;
  }

  protected toggleTicket({ id }: Ticket): void {
    this.openId = this.openId === id ? undefined : id;
  }

  /**
   * The retailer's clock at a moment, to be shown as it stands: by the configuration, as the build doesn't know of
   * summer time. Which of the two counts eastward shows where they are more than that hour apart.
   */
  protected toRetailerTime(moment?: string): Date | undefined {
    const { retailer, timeZoneOffset: built } = this.config;
    const own = retailer?.timeZoneOffset ?? built;
    return moment ? onShopClock(moment, { timeZoneOffset: Math.abs(own + built) <= 60 ? -own : own }) : undefined;
  }

  /** To be asked after an outage: whether the retailer has got that text since. */
  private arrivalOf(text: string): () => Promise<boolean> {
    const count = () =>
      this.tickets?.flatMap(({ comments }) => comments).filter(({ comment }) => comment === text).length ?? Infinity;
    const before = count();
    return async () => {
      await this.loadTickets(true);
      return count() > before;
    };
  }

  protected readonly sendTicket = task(async () => {
    if (!this.chosen.getBranchArea()) return this.areas.ask();
    const message = this.contactUs.trim();
    if (!message) return this.design.alert({ content: 'Please add new request', buttonText: 'Close' });
    const { id: userId, email = '', phones } = this.user();
    const name = fullName(this.user());
    const data = {
      branchId: this.chosen.branch?.id,
      userId,
      name,
      email,
      phone: phones?.[0]?.phoneNumber ?? '',
      message,
    };
    if (await this.service.deliver(() => this.service.contactUs(data), this.arrivalOf(message))) {
      this.events.emit('contactUs', { email, fullName: name });
      // The next request may have been begun meanwhile.
      if (this.contactUs.trim() === message) this.contactUs = '';
      void this.design.alert('Your message was sent successfully');
      await this.loadTickets(true);
    }
  });

  protected async createNewTicket(ticket: Ticket): Promise<void> {
    if (this.commenting.has(ticket.id)) return;
    const draft = this.drafts.get(ticket.id) ?? { comment: '' };
    this.drafts.set(ticket.id, draft);
    const answer = await quietly(
      this.design.dialog<AddTicket, Draft | undefined>({
        load: () => import('../../add-ticket').then(m => m.AddTicket),
        inputs: { draft },
        clickOutsideToClose: false,
        focusOnOpen: false,
      }),
    );
    const comment = answer?.comment.trim();
    if (!comment) return;
    this.commenting.add(ticket.id);
    try {
      const file = await this.service.uploadTicketAttachment(answer!.attachment ?? undefined);
      const attachments = file && [file.url.fullUrl];
      const send = async () => {
        const { success } = await this.service.createUserTicketComment({ comment, ticketId: ticket.id, attachments });
        if (!success) throw await this.design.alert('Something went wrong');
        // The list may have been read again meanwhile.
        const { comments } = this.tickets!.find(({ id }) => id === ticket.id) ?? ticket;
        comments.push({ comment, attachments, commentById: this.user().id, dbDate: new Date().toISOString() });
      };
      if (await this.service.deliver(send, this.arrivalOf(comment))) this.drafts.delete(ticket.id);
    } catch {
      // The failure has been told. The dialog opens with what was written.
    } finally {
      this.commenting.delete(ticket.id);
    }
  }
}
