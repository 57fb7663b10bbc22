import { TestBed } from '@angular/core/testing';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { QvDeliveryAreasService } from '../delivery-areas';
import { DeliveryNoSlots } from '../delivery-no-slots-popup/delivery-no-slots';
import { QvDeliveryTimesService } from '../delivery-times';
import type { NextDelivery } from '../next-slot';
import { NextDeliveryWidget } from './next-delivery';

it('shows the slot of the area chosen last, whichever answer comes first', async () => {
  const answers: ((id: number) => void)[] = [];
  const getNextDeliveryTimes = (holder: NextDelivery) =>
    new Promise(resolve =>
      answers.push(id => {
        const nextTime = { id, type: 1, isToday: true } as const;
        holder.times = [nextTime];
        resolve({ nextTime });
      }),
    );
  const config = { waitForInit: async () => true, retailer: { settings: {} }, branch: {}, getBranchArea: () => null };
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: config },
      { provide: QvDeliveryTimesService, useValue: { getNextDeliveryTimes } },
      { provide: QvDeliveryAreasService, useValue: { getChooseAreaEvent: async () => 3 } },
      ...[Cart, MDesign, DeliveryNoSlots, User].map(provide => ({ provide, useValue: {} })),
    ],
  }).overrideComponent(NextDeliveryWidget, { set: { template: '{{ next?.id }}', imports: [], host: {} } });

  const fixture = TestBed.createComponent(NextDeliveryWidget);
  TestBed.inject(Events).emit('config.branchAreaId.set');
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  for (const index of [1, 0]) {
    answers[index](index);
    await fixture.whenStable();
  }
  fixture.detectChanges();
  expect(fixture.nativeElement.textContent).toBe('1');
});
