import { NgZone, Renderer2, RendererFactory2, inject } from '@angular/core';

/** The `<font>` element that the browser's translation has put in place of a text. */
const translations = new WeakMap<Node, ChildNode>();

/**
 * Keeps a page up to date that the browser translates. The browser replaces each text with a `<font>` element. Angular
 * would go on changing the replaced text, so that shoppers would still read the old prices. Puts the text back before
 * Angular changes it, and the browser then translates it again.
 */
export function updateTranslatedTexts(): void {
  // Outside Angular's zone, because Angular would otherwise check all templates once more after each of its changes.
  inject(NgZone).runOutsideAngular(() =>
    new MutationObserver(noteTranslations).observe(document.body, { childList: true, subtree: true }),
  );

  // All of Angular's renderers inherit these methods.
  const shared = Object.getPrototypeOf(inject(RendererFactory2).createRenderer(null, null)) as Renderer2;
  const { setValue, removeChild, insertBefore } = shared;
  shared.setValue = function (text, value) {
    putBack(text);
    setValue.call(this, text, value);
  };
  shared.removeChild = function (parent, child, ...more) {
    putBack(child);
    removeChild.call(this, parent, child, ...more);
  };
  shared.insertBefore = function (parent, child, next, ...more) {
    putBack(next);
    insertBefore.call(this, parent, child, next, ...more);
  };
}

function noteTranslations(changes: MutationRecord[]): void {
  const added = new Set<Node | null>();
  for (const { addedNodes, removedNodes, previousSibling, nextSibling } of changes) {
    if (addedNodes[0]?.nodeName === 'FONT') added.add(addedNodes[0]);
    if (!(removedNodes[0] instanceof Text)) continue;
    const translation = [addedNodes[0], previousSibling, nextSibling].find(node => added.delete(node));
    if (translation) translations.set(removedNodes[0], translation as HTMLElement);
  }
}

function putBack(node: Node): void {
  const translation = translations.get(node);
  if (translation && !node.parentNode) translation.replaceWith(node);
}
