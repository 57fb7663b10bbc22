import { Component, OnInit, inject, input } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { frameUrl } from '../../frame/widgets/partner-page';

/** A dialog with the page on which the club's provider registers members. The shopper closes it when they are done. */
@Component({
  selector: 'registration-frame',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="'Loyalty club' | translate" [close]="close">
      <iframe [title]="'Loyalty club' | translate" [src]="address"></iframe>
    </qv-dialog>
  `,
  styles: `
    iframe {
      width: 100%;
      height: min(640px, 100dvh - 140px);
    }
  `,
})
export class RegistrationFrame implements OnInit {
  private readonly dialog = inject(OpenDialog);
  private readonly sanitizer = inject(DomSanitizer);
  readonly url = input.required<string>();
  protected address?: SafeResourceUrl;
  protected readonly close = () => this.dialog.hide();

  ngOnInit(): void {
    this.address = frameUrl(this.url(), this.sanitizer);
  }
}
