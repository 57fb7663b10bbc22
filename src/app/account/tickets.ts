import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { NewTicketComment, Ticket } from './types';

/** What the shopper wrote to customer service, with its answers. */
@Injectable({ providedIn: 'root' })
export class Tickets {
  private readonly api = inject(Api);

  async getUserTickets(getLastData?: boolean): Promise<Ticket[]> {
    const url = '/retailers/:rid/users/tickets/customer';
    return (await this.api.request<{ tickets: Ticket[] }>({ url, params: { getLastData } })).tickets;
  }

  createUserTicketComment(data: NewTicketComment): Promise<{ success?: boolean }> {
    return this.api.request({ method: 'POST', url: '/retailers/:rid/users/tickets/customer', data });
  }

  async uploadTicketAttachment(file?: File): Promise<{ url: { fullUrl: string } } | undefined> {
    if (!file) return undefined;
    const data = new FormData();
    data.append('attachment', file);
    return this.api.request({ method: 'POST', url: '/retailers/:rid/tickets/comments/attachments/_upload', data });
  }
}
