import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ChosenArea } from '../../../areas/chosen-area';
import { ChooseAreaDialog } from '../../../areas/choose-area-dialog';
import { Config } from '../../../frame/config/config';
import { toShopTime } from '../../../frame/config/shop-clock';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { WrittenPipe } from '../../../frame/filters/dates';
import { TranslatePipe } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { task } from '../../../frame/task';
import { refreshWhenOld } from '../../../frame/when-back';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import type { AddTicket, Draft } from '../../add-ticket';
import { restoreAndKeepDraft } from '../../draft';
import { fullName } from '../../full-name';
import { Tickets } from '../../tickets';
import type { Ticket, UserSettings } from '../../types';

/** Lets shoppers write to the retailer's customer service, and shows their tickets with all comments. */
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

  /** Text of the new message to customer service. */
  protected contactUs: string = restoreAndKeepDraft('request', () => ({ text: this.contactUs })).text ?? '';
  protected tickets?: Ticket[];
  private openId?: number;
  /** Comments that haven't been sent yet, by the id of their ticket. */
  private readonly drafts = new Map<number, Draft>();
  /** Ids of the tickets to which a comment is being sent. */
  protected readonly commenting = new Set<number>();

  constructor() {
    // Reloads the tickets when the shopper returns after a while, because the retailer may have answered.
    refreshWhenOld(async () => {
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
   * Converts a moment to the retailer's local time, to be shown without further conversion. Prefers the offset in the
   * retailer's settings, because the one in the build ignores summer time.
   */
  protected toRetailerTime(moment?: string): Date | undefined {
    const { retailer, timeZoneOffset: built } = this.config;
    const own = retailer?.timeZoneOffset ?? built;
    // `toShopTime` needs the minutes west of UTC, as in `built`. But the retailer's setting may count them eastward. If
    // so, the sum of both is near 0 (up to 60 in summer time), and the sign has to be reversed.
    return moment ? toShopTime(moment, { timeZoneOffset: Math.abs(own + built) <= 60 ? -own : own }) : undefined;
  }

  /**
   * Returns a function that reloads the tickets and returns whether there is a new comment with this text. This shows
   * whether a message has arrived although its request got no response.
   */
  private createArrivalCheck(text: string): () => Promise<boolean> {
    const countMatchingComments = () =>
      this.tickets?.flatMap(({ comments }) => comments).filter(({ comment }) => comment === text).length ?? Infinity;
    const before = countMatchingComments();
    return async () => {
      await this.loadTickets(true);
      return countMatchingComments() > before;
    };
  }

  protected readonly sendTicket = task(async () => {
    if (!this.chosen.getBranchArea()) return this.areas.askAndReopenScreen();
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
    if (
      await this.service.sendAndConfirmArrival(() => this.service.contactUs(data), this.createArrivalCheck(message))
    ) {
      this.events.emit('contactUs', { email, fullName: name });
      // Keeps the text if the shopper has begun to write the next message in the meantime.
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
        // Looks the ticket up again, because the tickets may have been reloaded in the meantime.
        const { comments } = this.tickets!.find(({ id }) => id === ticket.id) ?? ticket;
        comments.push({ comment, attachments, commentById: this.user().id, dbDate: new Date().toISOString() });
      };
      if (await this.service.sendAndConfirmArrival(send, this.createArrivalCheck(comment)))
        this.drafts.delete(ticket.id);
    } catch {
      // The shopper has already been shown the failure. The dialog shows the unsent comment again when it is next
      // opened.
    } finally {
      this.commenting.delete(ticket.id);
    }
  }
}
