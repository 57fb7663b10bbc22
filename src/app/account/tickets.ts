import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { isOutage, outageText } from '../frame/api/outage';
import type { ApiOptions } from '../frame/api/types';
import { MDesign } from '../frame/dialogs/m-design';
import type { NewTicketComment, Ticket } from './types';

/** Loads the shopper's tickets at customer service, and sends new messages. */
@Injectable({ providedIn: 'root' })
export class Tickets {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);

  /** By default, the caller has to show a failure. */
  async getUserTickets(getLastData?: boolean, options: ApiOptions = { hideError: true }): Promise<Ticket[]> {
    const url = '/retailers/:rid/users/tickets/customer';
    return (await this.api.request<{ tickets: Ticket[] }>({ url, params: { getLastData } }, options)).tickets;
  }

  createUserTicketComment(data: NewTicketComment): Promise<{ success?: boolean }> {
    const url = '/retailers/:rid/users/tickets/customer';
    return this.api.request({ method: 'POST', url, data }, { ownLoading: true });
  }

  /** Sends a new message to customer service. If the shopper is logged in, the back end creates a ticket for it. */
  contactUs(data: object): Promise<unknown> {
    return this.api.request({ method: 'POST', url: '/retailers/:rid/contactUs', data }, { ownLoading: true });
  }

  /**
   * Calls `send`, and returns whether the message has certainly arrived. If not, the shopper has been told. After an
   * outage, `hasArrived` can find out whether the message has arrived all the same.
   */
  async sendAndConfirmArrival(send: () => Promise<unknown>, hasArrived = async () => false): Promise<boolean> {
    const { onLine } = navigator;
    try {
      await send();
      return true;
    } catch (failure) {
      if (!isOutage(failure)) return false;
      if (await hasArrived()) return true;
      void this.design.alert(onLine ? "We don't know whether your message has arrived." : outageText());
      return false;
    }
  }

  async uploadTicketAttachment(file?: File): Promise<{ url: { fullUrl: string } } | undefined> {
    if (!file) return undefined;
    const data = new FormData();
    data.append('attachment', file);
    const url = '/retailers/:rid/tickets/comments/attachments/_upload';
    return this.api.request({ method: 'POST', url, data, takesLong: true });
  }
}
