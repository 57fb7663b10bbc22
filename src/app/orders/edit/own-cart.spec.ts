import { BackEnd, RICE, openDevice } from '../../../testing/order-edit';

it('the cart from before comes back as it is when the app finds it by itself while it is being looked for', async () => {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [RICE]: 10 } });
  localStorage.setItem('serverCartId', '7');
  let [isSent, isFound] = [false, false];
  const device: ReturnType<typeof openDevice> = openDevice(backEnd, async request => {
    const answer = await backEnd.answer(request);
    if (isSent && !isFound && request.url.endsWith('/carts/7')) {
      isFound = true;
      await device.cart.init();
    }
    return answer;
  });
  await device.inStep();
  await device.edit.open(4);
  await device.inStep();
  backEnd.carts.delete(device.cart.serverCartId!);
  isSent = true;
  await device.edit.end('saved');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
  expect([isFound, ...backEnd.carts.keys()]).toEqual([true, 7]);
});
