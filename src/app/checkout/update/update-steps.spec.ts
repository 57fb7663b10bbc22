import { TestBed } from '@angular/core/testing';
import { StateService, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { Session } from '../../account/session';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { OrderEdit } from '../../orders/edit/order-edit';
import { UpdateOrderFinishCtrl } from './finish/finish';
import { UpdateDraft } from './update-draft';
import { UpdateSteps } from './update-steps';

describe('the payment screen for an edited order', () => {
  let isHeld: boolean;

  function start() {
    isHeld = true;
    const go = vi.fn(async () => undefined);
    let close!: () => void;
    const closed = new Promise<void>(resolve => (close = resolve));
    TestBed.configureTestingModule({
      providers: [
        UpdateSteps,
        { provide: MDesign, useValue: { waitUntilNoneBlocks: () => closed } },
        { provide: OrderEdit, useValue: { isEditing: () => isHeld } },
        { provide: Session, useValue: { getUserLoginData: () => ({ uid: 1 }) } },
        { provide: StateService, useValue: { go } },
        { provide: TransitionService, useValue: { onStart: () => () => undefined } },
        { provide: UIRouterGlobals, useValue: { params: {} } },
        { provide: UpdateDraft, useValue: { isEdit: true, order: { id: 5 }, updateType: { exitState: 'app.cart' } } },
      ],
    });
    return { close, go, steps: TestBed.inject(UpdateSteps) };
  }

  it('doesn’t send the changed order while the shopper is returning to the cart', async () => {
    const { close, go, steps } = start();
    expect(steps.checkOrderOrLeave()).toBe(true);
    const left = steps.leave();
    expect(steps.checkOrderOrLeave()).toBe(false);
    close();
    await left;
    expect(go).toHaveBeenCalledOnce();
  });

  it('closes when another device ends the edit, but not while the update is being sent', async () => {
    const { close, go, steps } = start();
    const update = async () => {
      TestBed.inject(Events).emit('cart.update.complete', {});
      await Promise.resolve();
    };
    close();
    await update();
    isHeld = false;
    steps.isSending = true;
    await update();
    expect(go).not.toHaveBeenCalled();
    steps.isSending = false;
    await update();
    expect(go).toHaveBeenCalledOnce();
  });

  it('keeps showing the confirmation of an update that was found only after its response got lost', async () => {
    const { close, go } = start();
    close();
    isHeld = false;
    TestBed.runInInjectionContext(() => new UpdateOrderFinishCtrl());
    TestBed.inject(Events).emit('cart.update.complete', {});
    await Promise.resolve();
    expect(go).not.toHaveBeenCalled();
  });

  it('doesn’t send the changed order after the shopper has left the screen', () => {
    const { steps } = start();
    TestBed.resetTestingModule();
    expect(steps.checkOrderOrLeave()).toBe(false);
  });
});
