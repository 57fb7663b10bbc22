import { TestBed } from '@angular/core/testing';
import { StateService, TransitionService } from '@uirouter/angular';
import { Session } from '../../account/session';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { Root } from '../../frame/root';
import { OrderEdit } from '../../orders/edit/order-edit';
import { UpdateDraft } from './update-draft';
import { UpdateSteps } from './update-steps';

describe('an order that is being changed', () => {
  function start() {
    const go = vi.fn(async () => undefined);
    TestBed.configureTestingModule({
      providers: [
        UpdateSteps,
        { provide: MDesign, useValue: {} },
        { provide: OrderEdit, useValue: { holds: () => true } },
        { provide: Root, useValue: { initDialogClosed: false } },
        { provide: Session, useValue: { getUserLoginData: () => ({ uid: 1 }) } },
        { provide: StateService, useValue: { go } },
        { provide: TransitionService, useValue: { onStart: () => () => undefined } },
        { provide: UpdateDraft, useValue: { isEdit: true, order: { id: 5 }, updateType: { exitState: 'app.cart' } } },
      ],
    });
    return { go, steps: TestBed.inject(UpdateSteps) };
  }

  it('can’t be updated by who is on the way out, however long the app holds them', async () => {
    const { go, steps } = start();
    expect(steps.checkOrder()).toBe(true);
    const left = steps.leave();
    expect(steps.checkOrder()).toBe(false);
    TestBed.inject(Events).emit('initDialog.closed');
    await left;
    expect(go).toHaveBeenCalledOnce();
  });

  it('nor by who has left', () => {
    const { steps } = start();
    TestBed.resetTestingModule();
    expect(steps.checkOrder()).toBe(false);
  });
});
