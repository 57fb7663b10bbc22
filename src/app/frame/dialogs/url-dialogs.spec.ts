import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, TransitionService, provideUIRouter } from '@uirouter/angular';
import { Events } from '../events';
import { MDesign } from './m-design';
import { QvDialogUrlManager, showUrlDialog, provideUrlDialog } from './url-dialogs';

@Component({ template: '' })
class Plain {}

const load = async () => Plain;

/** Opens the dialog of a product on the screen "one". There is another screen, "two". */
async function openProduct() {
  const states = ['one', 'two'].map(name => ({ name, url: `/${name}?product`, component: Plain }));
  const product = provideUrlDialog({ queryParams: ['product'], show: () => showUrlDialog({ load }) });
  TestBed.configureTestingModule({ providers: [provideUIRouter({ states }), product] });
  const design = TestBed.inject(MDesign);
  const dialogs = TestBed.inject(QvDialogUrlManager);
  const state = TestBed.inject(StateService);
  await state.go('one');
  void dialogs.setDialogParams({ product: 7 });
  await vi.waitFor(() => expect(dialogs.isUrlDialogOnTop).toBe(true));
  return { design, state };
}

it('opening another screen closes the dialog of a product, and the dialogs above it', async () => {
  const { design, state } = await openProduct();
  const open = () => {
    void design.dialog({ load, dontPreventRouteChange: true }).catch(() => undefined);
    return design.activeDialog!;
  };
  const [first, second] = [open(), open()];
  let news = first;
  TestBed.inject(TransitionService).onStart({}, () => {
    second.hide();
    news = open();
  });
  await state.go('two');
  expect(state.current.name).toBe('two');
  await vi.waitFor(() => expect(first.settle).toBeDefined());
  expect(design.activeDialog).toBe(news);
  news.hide();
});

it('emits an event when the URL no longer contains the dialog', async () => {
  const { state } = await openProduct();
  const changed = vi.fn();
  TestBed.inject(Events).on('dialogUrlManager.routeChanged', changed);
  await state.go('.', { product: null });
  expect(changed).toHaveBeenCalledWith({ oldParam: { paramName: 'product', paramValue: '7' } });
});
