/*
 * Holds one chosen file in `qvModel` and switches the box between two views by it. Without a file,
 * a label around the hidden input opens the browser's chooser, and its `change` event stores the
 * first file. Removing the file sets null, which builds a new, empty input, so the same file can
 * be chosen again.
 */
import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '../filters/translate';
import { QvIcon } from '../icons/icon';
import { IconButton } from './icon-button';

/** A box for choosing one file. */
@Component({
  selector: 'qv-file-input',
  imports: [IconButton, QvIcon, TranslatePipe],
  host: { class: 'qv-file-input', '[class.has-value]': '!!qvModel()' },
  template: `
    @if (qvModel(); as file) {
      <qv-icon name="ms-attach-file" />
      <span>{{ file.name }}</span>
      <button icon="qv-icons-x" label="Remove" (click)="qvModel.set(null)"></button>
    } @else {
      <label>
        <qv-icon name="ms-attach-file" />
        {{ placeholder() || ('Choose file' | translate) }}
        <input #chooser type="file" class="unseen" (change)="qvModel.set(chooser.files![0])" />
      </label>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--s2);
      align-items: center;
      min-height: 48px;
      padding-inline: var(--s3) 0;
      border: 1px dashed var(--border);
      border-radius: var(--radius);
      background: var(--surface);
    }

    :host(.has-value) {
      border-style: solid;
    }

    :host(:focus-within) {
      border-color: var(--theme-ink);
    }

    span {
      flex: 1;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    label {
      position: relative;
      flex: 1;
      padding-block: var(--s3);
      color: var(--text-soft);
      cursor: pointer;
    }
  `,
})
export class QvFileInput {
  /**
   * Null and undefined both show the chooser.
   */
  readonly qvModel = model<File | null>();
  /**
   * Shown as given, without translation. If it is missing or empty, the translated "Choose file"
   * appears.
   */
  readonly placeholder = input<string>();
}
