import { Component } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { UpdateCvvConfirmDialog } from './update-cvv-confirm-dialog';

/** The same dialog with the cards in a table. No screen opens it so far. */
@Component({
  selector: 'qv-cvv-confirm-table',
  imports: [FILTERS, FormsModule, QvDialog, QvIcon],
  templateUrl: './cvv-confirm-table.html',
  styleUrl: './update-cvv-confirm-dialog.scss',
})
export class CvvConfirmTable extends UpdateCvvConfirmDialog {}
