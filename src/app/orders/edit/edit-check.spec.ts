import { TestBed } from '@angular/core/testing';
import { MDesign } from '../../frame/dialogs/m-design';
import { Orders } from '../orders';
import { EditCheck } from './edit-check';

it.each([{ isCustomerEditBlocked: true }, { isCustomerEditBlocked: undefined }, {}])(
  'fetchIsBlocked returns true only if the response says that the store has blocked the order: %o',
  async answer => {
    const checkIfUserCanUpdateOrder = async () => answer;
    TestBed.configureTestingModule({
      providers: [
        { provide: MDesign, useValue: {} },
        { provide: Orders, useValue: { checkIfUserCanUpdateOrder } },
      ],
    });
    expect(await TestBed.inject(EditCheck).fetchIsBlocked({ id: 7 })).toBe(!!answer.isCustomerEditBlocked);
  },
);
