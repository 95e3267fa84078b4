import { type Markup, setMarkup } from './html';
import { isTextFieldElement } from './text-field';
import { forgetMarkup, writtenMarkup, writtenOpen } from './written-markup';

/**
 * Brings the content of an element in line with new markup, and leaves every element in place that is still in it:
 * a pressed button gets its click, and a field keeps focus, caret and a syllable that is being composed. A fold opens
 * when the markup newly says so, and only a person shuts it. Selects, radios and tick boxes show what the markup says.
 *
 * An element is still the same when its tag, its id and its `data-` attributes are; its state belongs in other
 * attributes. The content of one with `data-own` is left alone: it is painted by itself.
 */
export function patchMarkup(element: Element, markup: Markup): void {
  const text = markup.toString();
  if (writtenMarkup.get(element) === text) {
    for (const choice of choicesIn(element)) showChoice(choice);
    return;
  }
  const template = document.createElement('template');
  setMarkup(template, markup);
  patchChildren(element, template.content);
  forgetMarkup(element);
  // A field that is being typed in gets the rest of its markup once it is left.
  const field = document.activeElement;
  if (!(isTextFieldElement(field) && element.contains(field))) writtenMarkup.set(element, text);
}

/** The button that stands in the page for each hidden control. No markup knows of it: it lives and goes with its control. */
export const standIns = new WeakMap<Element, HTMLButtonElement>();

/** The event that a control with a stand-in gets when a patch has set it. */
export const PATCHED = 'patched';

/** The latest markup of each element that patches leave alone for now. */
const held = new Map<Element, Element>();

/** Keeps patches away from an element while `work` changes it. Afterwards it is what its markup says by then. */
export async function whileHeld<Result>(element: Element, work: () => Promise<Result>): Promise<Result> {
  held.set(element, element.cloneNode(true) as Element);
  try {
    return await work();
  } finally {
    const latest = held.get(element);
    held.delete(element);
    if (latest) patchElement(element, latest);
  }
}

function patchChildren(parent: Element, next: ParentNode): void {
  const olds = [...parent.children].filter(child => !isStandIn(child));
  const partners = pairUp(olds, [...next.children]);
  const staying = new Set(partners.values());
  for (const old of olds) if (!staying.has(old)) for (const part of withStandIn(old)) part.remove();

  let cursor = parent.firstChild;
  for (const node of [...next.childNodes]) {
    const old = partners.get(node);
    if (old && node instanceof Element) {
      cursor = place(parent, old, skipTexts(cursor));
      patchElement(old, node);
    } else if (cursor instanceof Text && node instanceof Text) {
      if (cursor.data !== node.data) cursor.data = node.data;
      cursor = cursor.nextSibling;
    } else {
      parent.insertBefore(node, cursor);
    }
  }
  skipTexts(cursor);
}

const isStandIn = (element: Element) =>
  element.previousElementSibling !== null && standIns.get(element.previousElementSibling) === element;

function withStandIn(element: Element): Element[] {
  const standIn = standIns.get(element);
  return standIn ? [element, standIn] : [element];
}

/** Removes the texts up to the next element, and answers that. */
function skipTexts(from: ChildNode | null): ChildNode | null {
  let node = from;
  while (node && !(node instanceof Element)) {
    const text = node;
    node = node.nextSibling;
    text.remove();
  }
  return node;
}

/** Puts an element at the cursor and answers the node behind it. A move takes the focus, so the others go round what has it. */
function place(parent: Element, element: Element, cursor: ChildNode | null): ChildNode | null {
  const parts = withStandIn(element);
  const behind = (parts.at(-1) ?? element).nextSibling;
  if (element === cursor) return behind;
  if (!parts.some(part => part.contains(document.activeElement))) {
    for (const part of parts) parent.insertBefore(part, cursor);
    return cursor;
  }
  const passed: ChildNode[] = [];
  for (let node = cursor; node && node !== element; node = node.nextSibling) passed.push(node);
  for (const node of passed) parent.insertBefore(node, behind);
  return passed[0] ?? behind;
}

/** Finds for each new element the old one that it is. Among several alike the order decides. */
function pairUp(olds: Element[], news: Element[]): Map<Node, Element> {
  const partners = new Map<Node, Element>();
  const oldGroups = groupByIdentity(olds);
  for (const [key, group] of groupByIdentity(news)) {
    const free = oldGroups.get(key) ?? [];
    const pair = (element: Element, index: number) => {
      const [old] = index < 0 ? [] : free.splice(index, 1);
      if (old) partners.set(element, old);
    };
    // One has come or gone, and only the class can tell which.
    if (free.length !== group.length) {
      for (const element of group) pair(element, indexOfClass(free, element));
    }
    for (const element of group) if (!partners.has(element)) pair(element, 0);
  }
  return partners;
}

const indexOfClass = (elements: Element[], like: Element) =>
  elements.findIndex(element => element.getAttribute('class') === like.getAttribute('class'));

function groupByIdentity(elements: Element[]): Map<string, Element[]> {
  const groups = new Map<string, Element[]>();
  for (const element of elements) {
    const key = identityOf(element);
    const group = groups.get(key);
    if (group) group.push(element);
    else groups.set(key, [element]);
  }
  return groups;
}

/** What makes an element the same one after it has been painted anew. */
export function identityOf(element: Element): string {
  let key = element.tagName;
  for (const name of element.getAttributeNames()) {
    const names = name === 'id' || name.startsWith('data-');
    if (names && !isScripted(element, name)) key += ` ${name}="${element.getAttribute(name)}"`;
  }
  // A control that the markup hides has no stand-in, so it is another one than the control that has.
  const isHidden = element.hasAttribute('hidden') && !standIns.has(element);
  return isHidden && element.matches('select, input') ? `${key} hidden` : key;
}

/** An attribute that a script has put on an element, and that the markup knows nothing of. */
function isScripted(element: Element, name: string): boolean {
  // Without it the element would lose the focus that rests on it.
  if (name === 'tabindex') return element === document.activeElement;
  return standIns.has(element) && (name === 'hidden' || name === 'data-themed-native');
}

function patchElement(old: Element, next: Element): void {
  if (held.has(old)) {
    held.set(old, next);
    return;
  }
  if (isSettled(old, next)) return;
  const isTyped = old === document.activeElement && isTextFieldElement(old);
  patchAttributes(old, next, isTyped);
  if (old instanceof HTMLTextAreaElement && next instanceof HTMLTextAreaElement) {
    if (old.defaultValue !== next.defaultValue) old.defaultValue = next.defaultValue;
  } else if (!next.hasAttribute('data-own')) {
    writtenMarkup.delete(old);
    patchChildren(old, next);
  }
  if (isChoice(old)) showChoice(old);
  else if ((old instanceof HTMLInputElement || old instanceof HTMLTextAreaElement) && !isTyped) showValue(old);
}

/** Elements with a state that their attributes don't show. */
const STATEFUL = 'input, select, textarea, details';

/** Whether there is nothing to patch in an element. Most are like that, and the browser finds it out much faster. */
const isSettled = (old: Element, next: Element) =>
  !held.size && old.isEqualNode(next) && !next.matches(STATEFUL) && !next.querySelector(STATEFUL);

function patchAttributes(old: Element, next: Element, isTyped: boolean): void {
  const kept = keptAttribute(old, next, isTyped);
  for (const name of old.getAttributeNames()) {
    if (!next.hasAttribute(name) && name !== kept && !isScripted(old, name)) old.removeAttribute(name);
  }
  for (const { name, value } of next.attributes) {
    if (old.getAttribute(name) !== value && name !== kept) old.setAttribute(name, value);
  }
  if (next instanceof HTMLDetailsElement) writtenOpen.set(old, next.open);
}

/** The attribute of an element on which the new markup has no say. */
function keptAttribute(old: Element, next: Element, isTyped: boolean): string | undefined {
  if (isTyped) return 'disabled';
  if (next instanceof HTMLDetailsElement && (!next.open || writtenOpen.get(old))) return 'open';
  // A thumbnail that could not be loaded has hidden itself.
  if (old.hasAttribute('data-thumbnail') && old.getAttribute('src') === next.getAttribute('src')) return 'hidden';
  return undefined;
}

type Choice = HTMLSelectElement | HTMLInputElement;

const CHOICES = 'select, input:is([type="radio"], [type="checkbox"])';

const isChoice = (element: Element): element is Choice =>
  (element instanceof HTMLSelectElement || element instanceof HTMLInputElement) && element.matches(CHOICES);

/** The choices that the markup of an element holds, without those of the parts that are painted by themselves. */
function choicesIn(element: Element): Choice[] {
  const owner = element.closest('[data-own]');
  return [...element.querySelectorAll<Choice>(CHOICES)].filter(choice => choice.closest('[data-own]') === owner);
}

function showChoice(choice: Choice): void {
  if (choice instanceof HTMLInputElement) {
    choice.checked = choice.defaultChecked;
    return;
  }
  const options = [...choice.options];
  if (choice.multiple) {
    for (const option of options) option.selected = option.defaultSelected;
  } else {
    const wanted = options.findLast(option => option.defaultSelected) ?? options.find(option => !option.disabled);
    if (wanted && !wanted.selected) wanted.selected = true;
  }
  tellStandIn(choice);
}

function showValue(field: HTMLInputElement | HTMLTextAreaElement): void {
  if (field.value !== field.defaultValue) field.value = field.defaultValue;
  tellStandIn(field);
}

function tellStandIn(control: Element): void {
  if (standIns.has(control)) control.dispatchEvent(new Event(PATCHED));
}
