import { Events } from '../../frame/events';
import { closeUpdateDialog } from './close-update-dialog';

afterEach(() => void vi.useRealTimers());

it('waits until the dialog for editing an order has closed, but no longer than the given time', async () => {
  vi.useFakeTimers();
  const dialog = document.createElement('div');
  dialog.className = 'edit-order-v2';
  document.body.append(dialog);
  const events = new Events();
  const next = vi.fn();
  const close = () => closeUpdateDialog(events, 2000).then(next);

  void close();
  await vi.advanceTimersByTimeAsync(100);
  expect(next).not.toHaveBeenCalled();
  events.emit('dialogUrlManager.routeChanged', {});
  await vi.advanceTimersByTimeAsync(0);
  expect(next).toHaveBeenCalledTimes(1);

  void close();
  await vi.advanceTimersByTimeAsync(2000);
  expect(next).toHaveBeenCalledTimes(2);
  dialog.remove();
});
