import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { MDesign } from '../../frame/dialogs/m-design';
import { FailedChange } from './failed-change';
import { OrderEdit } from './order-edit';

it('the shopper reads why an order couldn’t be changed before the edit ends, because the app may reload then', async () => {
  const steps: string[] = [];
  const take = (step: string) => async () => void steps.push(step);
  TestBed.configureTestingModule({
    providers: [
      { provide: Cart, useValue: {} },
      { provide: MDesign, useValue: { alert: take('explain') } },
      { provide: OrderEdit, useValue: { endEdit: take('end') } },
    ],
  });
  const failure = { statusCode: 409, response: { error: 'Your order can no longer be changed' } };
  await TestBed.inject(FailedChange).explainAndMaybeEndEdit(failure as never, take('leave'));
  expect(steps).toEqual(['explain', 'end', 'leave']);
});
