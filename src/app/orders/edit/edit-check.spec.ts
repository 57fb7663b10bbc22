import { TestBed } from '@angular/core/testing';
import { MDesign } from '../../frame/dialogs/m-design';
import { Orders } from '../orders';
import { EditCheck } from './edit-check';

it.each<[string, { isCustomerEditBlocked?: boolean }]>([
  ['can’t be edited if the store has blocked it', { isCustomerEditBlocked: true }],
  ['can be edited if the store hasn’t blocked it', { isCustomerEditBlocked: undefined }],
  ['can be edited if the back end’s response is empty', {}],
])('an order %s', async (_, answer) => {
  const checkIfUserCanUpdateOrder = async () => answer;
  TestBed.configureTestingModule({
    providers: [
      { provide: MDesign, useValue: {} },
      { provide: Orders, useValue: { checkIfUserCanUpdateOrder } },
    ],
  });
  expect(await TestBed.inject(EditCheck).fetchIsBlocked({ id: 7 })).toBe(!!answer.isCustomerEditBlocked);
});
