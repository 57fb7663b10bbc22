/*
 * Tests several form widgets together in one host component, whose fields are bound to them in
 * both directions. Each test opens its own form, acts on the elements or on the host's fields, and
 * calls `update` where the result needs change detection.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { DisableEnter } from './disable-enter';
import { QvFileInput } from './file-input';
import { QvInput } from './input';
import { QvRadioOptions } from './radio-options';

@Component({
  imports: [DisableEnter, QvFileInput, QvInput, QvRadioOptions],
  template: `
    <qv-radio-options [options]="options" [label]="label" [(qvModel)]="option" (qvChange)="changes.push($event?.id)" />
    <qv-file-input [(qvModel)]="file" placeholder="Drag files or browse..." />
    <qv-input><input id="plain" disableEnter /></qv-input>
    <qv-input><input id="hinted" placeholder="Name" /></qv-input>
    <qv-input><input id="day" type="date" /></qv-input>
    <qv-input>
      <input id="secret" type="password" />
      <button class="ico-btn">Show</button>
    </qv-input>
  `,
})
class Form {
  /**
   * The tests find the options by these ids, as in `#pickup`.
   */
  options = [
    { id: 'delivery', text: 'Delivery' },
    { id: 'pickup', text: 'Pickup' },
  ];
  option?: (typeof this.options)[0];
  label = (option: { text: string }) => option.text;
  /**
   * Collects the id from each `qvChange`. With no option chosen, `?.` in a template gives null,
   * not undefined.
   */
  changes: unknown[] = [];
  file: File | null = null;
}

function open() {
  const fixture = TestBed.createComponent(Form);
  const page = fixture.nativeElement as HTMLElement;
  // The focus test needs the form in the document.
  document.body.append(page);
  fixture.detectChanges();
  // Searches only this form, so equal ids elsewhere in the document don't matter.
  const find = <T extends HTMLElement>(selector: string) => page.querySelector<T>(selector)!;
  const update = () => fixture.detectChanges();
  return { form: fixture.componentInstance, find, update };
}

describe('form widgets', () => {
  it('radio options emit the chosen option at the start and after every change', () => {
    const { form, find, update } = open();
    expect(form.changes).toEqual([null]);
    find('#pickup').click();
    update();
    expect(form.option).toBe(form.options[1]);
    // A change from the host's side must be emitted as well, not only a click.
    form.option = form.options[0];
    update();
    expect(form.changes).toEqual([null, 'pickup', 'delivery']);
    expect(find('.active').textContent.trim()).toBe('Delivery');
    expect(find('[aria-current=true]').id).toBe('delivery');
  });

  it('a file input shows the name of the chosen file until the file is removed', () => {
    const { form, find, update } = open();
    const box = find('qv-file-input');
    const chooser = find<HTMLInputElement>('input[type=file]');
    // A script can't put a plain array into `files`, so an own property hides the built-in one.
    // The widget reads only index 0.
    Object.defineProperty(chooser, 'files', { value: [new File([], 'receipt.pdf')] });
    chooser.dispatchEvent(new Event('change'));
    update();
    expect([box.textContent.trim(), box.className]).toEqual(['receipt.pdf', 'qv-file-input has-value']);
    box.querySelector('button')!.click();
    update();
    expect([box.textContent.trim(), box.className]).toEqual(['Drag files or browse...', 'qv-file-input']);
    expect(form.file).toBe(null);
  });

  it('the label of an input moves up while the input has a text or the focus', () => {
    const { find, update } = open();
    const floats = (id: string) => find(`#${id}`).parentElement!.classList.contains('floating-label');
    // Only `plain` starts with its label down. The others are empty too, but one has a placeholder
    // and the other is a date field.
    expect(['plain', 'hinted', 'day'].map(floats)).toEqual([false, true, true]);
    const input = find<HTMLInputElement>('#plain');
    input.focus();
    update();
    expect(floats('plain')).toBe(true);
    input.blur();
    // Spaces alone don't count as a text. Setting `value` from a script fires no event, so
    // `update` has to bring out the change.
    input.value = '  ';
    update();
    expect(floats('plain')).toBe(false);
    input.value = 'Dana';
    update();
    expect(floats('plain')).toBe(true);
  });

  it('the button of a password input shows and hides the password', () => {
    const { find } = open();
    // Clicks twice and notes the type after each click, without `update` in between: first `text`,
    // then `password`.
    const types = [1, 2].map(() => {
      find('.ico-btn').click();
      return find<HTMLInputElement>('#secret').type;
    });
    expect(types).toEqual(['text', 'password']);
  });

  it('the Enter key does nothing in an input with “disableEnter”', () => {
    const { find } = open();
    // `dispatchEvent` returns false if a listener prevented the default action, which works only
    // for a cancelable event. So false means that Enter was stopped, and true that `a` got
    // through.
    const press = (key: string) =>
      find('#plain').dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, bubbles: true }));
    expect([press('Enter'), press('a')]).toEqual([false, true]);
  });
});
