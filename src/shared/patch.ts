import { type Markup, setMarkup } from './html';

const written = new WeakMap<Element, string>();

/**
 * Brings the content of an element in line with new markup, and leaves every element in place that is still in it:
 * a pressed button gets its click, and a field keeps focus, caret and a syllable that is being composed.
 * An element is still the same when its tag and its `data-` attributes are; its state belongs in other attributes.
 * The content of one with `data-own` is left alone: it is patched by itself.
 */
export function patchMarkup(element: Element, markup: Markup): void {
  const text = markup.toString();
  if (written.get(element) === text) return;
  // A field that is being typed in gets the rest of its markup once it is left.
  const field = typedField();
  if (field && element.contains(field)) written.delete(element);
  else written.set(element, text);
  const template = document.createElement('template');
  setMarkup(template, markup);
  patchChildren(element, template.content);
}

type Field = HTMLInputElement | HTMLTextAreaElement;

/** The field that has the focus, when it is one for text or a number. */
function typedField(): Field | undefined {
  const field = document.activeElement;
  if (field instanceof HTMLTextAreaElement) return field;
  return field instanceof HTMLInputElement && /^(?:text|number)$/.test(field.type) ? field : undefined;
}

function patchChildren(parent: ParentNode & Node, next: ParentNode & Node): void {
  let old = parent.firstChild;
  for (const node of [...next.childNodes]) {
    const same = findSame(old, node);
    if (!same) {
      parent.insertBefore(node, old);
      continue;
    }
    while (old && old !== same) old = removeNode(old);
    patchNode(same, node);
    old = same.nextSibling;
  }
  while (old) old = removeNode(old);
}

/** No element is ever moved: that would take its focus. */
function findSame(from: ChildNode | null, node: ChildNode): ChildNode | undefined {
  const wanted = identity(node);
  for (let old = from; old; old = old.nextSibling) if (identity(old) === wanted) return old;
  return undefined;
}

const identity = (node: Node) =>
  node instanceof HTMLElement ? node.tagName + JSON.stringify(node.dataset) : node.nodeName;

function removeNode(node: ChildNode): ChildNode | null {
  const next = node.nextSibling;
  node.remove();
  return next;
}

function patchNode(old: ChildNode, next: ChildNode): void {
  if (!(old instanceof Element && next instanceof Element)) {
    if (old.nodeValue !== next.nodeValue) old.nodeValue = next.nodeValue;
    return;
  }
  const isTyped = old === typedField();
  for (const { name } of [...old.attributes]) if (!next.hasAttribute(name)) old.removeAttribute(name);
  for (const { name, value } of next.attributes) {
    if (old.getAttribute(name) !== value && !(isTyped && name === 'disabled')) old.setAttribute(name, value);
  }
  if (old instanceof HTMLTextAreaElement && next instanceof HTMLTextAreaElement) {
    if (old.defaultValue !== next.defaultValue) old.defaultValue = next.defaultValue;
    if (!isTyped) showState(old);
  } else if (old instanceof HTMLInputElement && next instanceof HTMLInputElement) {
    if (old.type === 'checkbox') old.checked = next.checked;
    else if (!isTyped) showState(old);
  } else if (!next.hasAttribute('data-own')) {
    patchChildren(old, next);
  }
}

function showState(field: Field): void {
  if (field.value !== field.defaultValue) field.value = field.defaultValue;
}
