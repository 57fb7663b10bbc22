import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, TransitionService, provideUIRouter } from '@uirouter/angular';
import { MDesign } from './m-design';
import { QvDialogUrlManager, showUrlDialog, provideUrlDialog } from './url-dialogs';

@Component({ template: '' })
class Plain {}

const load = async () => Plain;

it('opening another screen closes the dialog of a product, and the dialogs above it', async () => {
  const states = ['one', 'two'].map(name => ({ name, url: `/${name}?product`, component: Plain }));
  const product = provideUrlDialog({ queryParams: ['product'], show: () => showUrlDialog({ load }) });
  TestBed.configureTestingModule({ providers: [provideUIRouter({ states }), product] });
  const design = TestBed.inject(MDesign);
  const dialogs = TestBed.inject(QvDialogUrlManager);
  const state = TestBed.inject(StateService);
  await state.go('one');
  void dialogs.setDialogParams({ product: 7 });
  await vi.waitFor(() => expect(dialogs.isUrlDialogOnTop).toBe(true));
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
