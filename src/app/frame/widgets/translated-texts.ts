import { NgZone, Renderer2, RendererFactory2, inject } from '@angular/core';

/** The `<font>` element or the text that the browser's translation has put in place of a text. */
const translations = new WeakMap<Node, ChildNode>();
/** For each translation, the text in whose place it is. */
const originals = new WeakMap<Node, Node>();
/** The nodes that Angular has removed since the last call of `noteTranslations`. */
const removedByAngular = new Set<Node>();

/**
 * Keeps a page up to date that the browser translates. The browser replaces each text with a `<font>` element, or with
 * another text. Angular would go on changing the replaced text, so that shoppers would still read the old prices. Puts
 * the text back before Angular changes it, and the browser then translates it again.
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
    if (child instanceof Text) removedByAngular.add(child);
    removeChild.call(this, parent, child, ...more);
  };
  shared.insertBefore = function (parent, child, next, ...more) {
    putBack(next);
    insertBefore.call(this, parent, child, next, ...more);
  };
}

function noteTranslations(changes: MutationRecord[]): void {
  /** Texts and elements that were added together with the node that they replace, or before it was removed. */
  const added = new Set<Node | null>();
  /** For each parent, texts that were removed before their translation was added. */
  const waiting = new Map<Node, Node[]>();
  for (const { target, addedNodes, removedNodes, previousSibling, nextSibling } of changes) {
    for (const node of addedNodes) {
      // Only other texts are added that late. A `<font>` element is always next to the text that it replaces.
      const text = node instanceof Text && !removedNodes.length && waiting.get(target)?.shift();
      if (text) noteTranslation(text, node);
      else if (isTextOrFont(node)) added.add(node);
    }
    for (const node of removedNodes) {
      if (!isTextOrFont(node) || removedByAngular.has(node)) continue;
      const translation = [...addedNodes, previousSibling, nextSibling].find(each => added.delete(each));
      if (translation) noteTranslation(node, translation);
      else waiting.set(target, [...(waiting.get(target) ?? []), node]);
    }
  }
  removedByAngular.clear();
}

function noteTranslation(replaced: Node, translation: Node): void {
  // The browser may translate a page again, or show the original texts.
  const text = originals.get(replaced) ?? replaced;
  translations.set(text, translation as ChildNode);
  originals.set(translation, text);
}

const isTextOrFont = (node: Node) => node instanceof Text || node.nodeName === 'FONT';

function putBack(node: Node | null): void {
  const translation = node && translations.get(node);
  if (translation && !node.parentNode) translation.replaceWith(node);
}
