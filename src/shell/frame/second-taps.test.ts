/*
 * Plays quick presses against `dropSecondTaps` with made-up events on a stage that fills the
 * window. The time and place of each press are set by the test, so the limits of 500 milliseconds
 * and of 24 or 4 pixels can be met exactly without waiting. `show` changes what lies beneath the
 * finger between two presses, and `pressed` tells which of them got through to the stage.
 */
import { beforeEach, expect, test } from 'vitest';
import { html, partOf, setMarkup } from '../../shared/html';
import { dropSecondTaps } from './second-taps';

dropSecondTaps();

/** What was pressed, in order. */
let pressed: string[] = [];
let stage: HTMLElement;
/** Milliseconds on the clock by which the presses are told. */
let now = 0;

beforeEach(() => {
  stage = document.createElement('div');
  stage.style.cssText = 'position: fixed; inset: 0; background: white';
  document.body.replaceChildren(stage);
  // A dialog hears its clicks by itself, long before the page does.
  stage.addEventListener('click', ({ target }) => pressed.push((target as Element).id));
  begin();
});

/** A press elsewhere, after which the next one is the first again. */
function begin(): void {
  // Far from the controls it hits the bare stage, which is no control, so no earlier press is
  // remembered. The stage hears this click too, and the list is emptied after it.
  press(300, 300);
  pressed = [];
}

/** Shows one control that fills the whole place. */
function show(control: ReturnType<typeof html>): void {
  setMarkup(stage, control);
  (stage.firstElementChild as HTMLElement).style.cssText = 'display: block; width: 200px; height: 80px';
}

/** A press as a browser tells of it, on whatever lies there. Answers whether the browser does its own part. */
function press(x = 50, y = 40, pointerType = 'touch', detail = 1): boolean {
  const target = document.elementFromPoint(x, y) ?? document.body;
  const options = { bubbles: true, cancelable: true, clientX: x, clientY: y, detail, pointerType };
  // `timeStamp` can't be set through the constructor, so it is laid over the event as a property
  // of its own.
  const tell = (event: Event) => target.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: now }));
  now += 200;
  tell(new PointerEvent('pointerdown', options));
  const mayOpen = tell(new MouseEvent('mousedown', options));
  // The click stands first so that it is sent even when the `mousedown` was refused, as a browser
  // would do.
  return tell(new PointerEvent('click', options)) && mayOpen;
}

test('a second tap does not reach what the first has brought, in whatever way that hears of it', () => {
  const brought = [
    html`<button id="cancel"></button>`,
    html`<input id="box" type="checkbox">`,
    html`<select id="list"><option>1</option></select>`,
    html`<details open><summary id="fold" style="height: 80px"></summary></details>`,
    html`<form id="form"><button id="submit" style="width: 100%; height: 80px"></button></form>`,
    html`<div id="backdrop"></div>`,
  ];
  for (const control of brought) {
    begin();
    show(html`<button id="start"></button>`);
    press();
    show(control);
    // It lies 10 pixels (8 across, 6 down) and 200 milliseconds from the first press, well inside
    // both limits.
    expect(press(58, 46), String(control)).toBe(false);
    expect(press(), String(control)).toBe(false);
    expect(pressed).toEqual(['start']);
    expect(stage.querySelector('details:not([open]), input:checked')).toBeNull();
  }
});

test('quick presses on one control all count, also when it is painted anew or its label is pressed', () => {
  const step = html`<button id="step" data-step="0.5"></button>`;
  for (let count = 0; count < 3; count += 1) {
    // Each round may replace the button, so a press has to be recognised by the control's identity
    // and not by the element.
    show(step);
    press();
  }
  expect(pressed).toEqual(['step', 'step', 'step']);

  show(html`<label id="label"><input id="box" type="checkbox"></label>`);
  // This hits the label beside its box. The click goes on to the box, and `controlOf` takes both
  // for the same control.
  press(150, 60);
  expect(partOf<HTMLInputElement>(stage, '#box').checked).toBe(true);
  press(150, 60);
  expect(partOf<HTMLInputElement>(stage, '#box').checked).toBe(false);
});

test('a press elsewhere, on a neighbour, by a key or after a moment is meant', () => {
  // Each case steps over one limit: 50 pixels for a finger, 6 for a mouse, no place at all for a
  // key, and 400 + 200 = 600 milliseconds.
  const meant = [
    () => press(100, 40),
    () => press(56, 40, 'mouse'),
    () => press(50, 40, '', 0),
    () => {
      now += 400;
      press();
    },
  ];
  for (const next of meant) {
    begin();
    show(html`<button id="start"></button>`);
    press();
    show(html`<button id="next"></button>`);
    next();
    expect(pressed).toEqual(['start', 'next']);
  }

  begin();
  setMarkup(
    stage,
    html`<button id="less" style="width: 60px; height: 80px"></button><button id="more" style="width: 60px; height: 80px"></button>`,
  );
  pressed = [];
  // The presses lie only 20 pixels apart, within a finger's reach, but the button pressed before
  // is still in its place, so all three count.
  for (const x of [55, 75, 55]) press(x);
  expect(pressed).toEqual(['less', 'more', 'less']);
});
