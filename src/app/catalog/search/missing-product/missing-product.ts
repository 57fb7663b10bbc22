import { Component, OnInit, inject, input } from '@angular/core';
import { Cart } from '../../../cart/cart';
import type { Product } from '../../../product/product';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { NamePipe } from '../../../frame/filters/name';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { quietly } from '../../../frame/quietly';
import { task } from '../../../frame/task';
import { parseDecimal } from '../../../frame/typed';
import { FORM } from '../../../frame/widgets/checked';
import { DisableEnter } from '../../../frame/widgets/disable-enter';
import type { Category } from '../../categories/category';
import { Tree } from '../../categories/tree';

const LONGEST = 200;

const withoutHtmlCharacters = (name: string) => name.replace(/[<>=]/g, '').trim();

/**
 * The dialog in which the shopper describes a product that the search didn't find, and adds it to the cart as a text.
 */
@Component({
  selector: 'qv-missing-product',
  imports: [DisableEnter, FORM, NamePipe, QvDialog, TranslatePipe],
  templateUrl: './missing-product.html',
  styles: 'form { margin-block-start: var(--s4); }',
})
export class MissingProduct implements OnInit {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly tree = inject(Tree);
  protected readonly dialog = inject(OpenDialog);
  /** The text that was searched for. It is the initial name of the product. */
  readonly query = input('');

  protected name = '';
  protected quantity = '';
  protected category?: Category;
  protected categories: Category[] = [];

  protected readonly nameCheck = (name: string): string | undefined => {
    if (!withoutHtmlCharacters(name)) return translate('Please enter name');
    return name.length > LONGEST ? translate('Please enter a name with less than 200 characters') : undefined;
  };
  protected readonly quantityCheck = (quantity: string): string | undefined =>
    parseDecimal(quantity) ? undefined : translate('Please enter quantity');

  ngOnInit(): void {
    this.name = this.query();
    // The form also works without the categories, if they can't be loaded.
    quietly(this.tree.getTree().then(({ categories }) => (this.categories = categories)));
  }

  protected readonly addPseudoProduct = task(async () => {
    const quantity = parseDecimal(this.quantity)!;
    const line = { quantity, isPseudo: true, product: this.product() };
    const added = await this.cart.addLine(line, null, { source: 'Replacements Pop Up' });
    if (added && added !== line) {
      // The cart already contained a line with this text. Replaces its quantity instead of adding to it.
      Object.assign(added, { quantity, comments: '', product: line.product });
      this.cart.quantityChanged(added);
    }
    this.dialog.hide(true);
  });

  private product(): Product {
    const { category } = this;
    const name = withoutHtmlCharacters(this.name);
    return {
      id: name,
      name,
      names: { [this.config.language.id]: { short: name, long: name } },
      ...(category && { categories: [category] }),
    };
  }
}
