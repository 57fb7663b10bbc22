import { Directive, ElementRef, OnInit, inject, input } from '@angular/core';
import { NativeShellService } from '../shell/native-shell-service';

/**
 * Focuses the element after the given number of milliseconds. In the phone app, also opens the keyboard, and closes it
 * when the element loses the focus. No screen uses this directive.
 */
@Directive({ selector: '[qvFocus]' })
export class QvFocus implements OnInit {
  readonly qvFocus = input<number | string>(0);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly keyboard = inject(NativeShellService).shell?.keyboard;

  ngOnInit(): void {
    setTimeout(
      () => {
        if (!this.element.isConnected) return;
        this.element.focus();
        this.keyboard?.show?.();
      },
      Number(this.qvFocus()) || 0,
    );
    this.element.addEventListener('blur', () => this.keyboard?.close(), { once: true });
  }
}
