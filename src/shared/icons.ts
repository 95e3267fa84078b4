/*
 * Turns an icon name into an inline SVG and puts it into the elements that ask for one. The
 * drawings are built once as `Markup` when the module loads, so `icon` can set them into its `svg`
 * frame unescaped, and `hydrateIcons` hands the result to `setMarkup`. Names arrive as plain
 * strings, from attributes too, so the lookup goes through a map with a fallback.
 */
import { html, type Markup, setMarkup } from './html';

/**
 * Shared by `volume` and `mute`. It must stand above `drawings`, whose templates read it while the
 * module loads; the same goes for the next two.
 */
const speaker = html`<path d="M4 9.5h3.5L12 5.5v13l-4.5-4H4z"/>`;
/**
 * All of `search`, and the base of `zoom`, whose plus is centred on this circle: its upright runs
 * from 8.2 to 13.4, which is 2.6 to either side of 10.8.
 */
const lens = html`<circle cx="10.8" cy="10.8" r="6.3"/><path d="m15.5 15.5 4.5 4.5"/>`;
/**
 * The open box under the arrows of `upload` and `download`. Its sides start at 15.5 and its floor
 * lies at 15.5 + 2.7 + 1.8 = 20, so an arrow that reaches down to 15.5 stays 4.5 above the floor.
 */
const tray = html`<path d="M4.5 15.5v2.7a1.8 1.8 0 0 0 1.8 1.8h11.4a1.8 1.8 0 0 0 1.8-1.8v-2.7"/>`;

/** Line drawings on a square of 24 units, with 3 units left free all around. */
const drawings = {
  menu: html`<path d="M4 7h16M4 12h16M4 17h16"/>`,
  'phone-video': html`<rect x="6" y="3" width="12" height="18" rx="2.8"/><path d="m10.4 9.2 4.4 2.8-4.4 2.8z"/>`,
  'edit-video': html`<path d="M20.5 9V7.8a2.3 2.3 0 0 0-2.3-2.3H5.8a2.3 2.3 0 0 0-2.3 2.3v8.4a2.3 2.3 0 0 0 2.3 2.3h4M8.5 9.5l3.8 2.4-3.8 2.4zM13.5 19.5l.7-3 4.9-4.9a1.6 1.6 0 0 1 2.3 2.3l-4.9 4.9z"/>`,
  'video-library': html`<rect x="3.5" y="8.5" width="17" height="11.5" rx="2.3"/><path d="M7 5h10M10.4 11.6l4.2 2.6-4.2 2.6z"/>`,
  trending: html`<path d="m3.5 16.5 5.7-5.7 3.8 3.8 7.5-7.6M15 7h5.5v5.5"/>`,
  bookmark: html`<path d="M6.5 5.5A1.5 1.5 0 0 1 8 4h8a1.5 1.5 0 0 1 1.5 1.5V20L12 16l-5.5 4z"/>`,
  refresh: html`<path d="M19.5 12a7.5 7.5 0 1 1-2.3-5.4l2.3 2.2M19.5 4v4.8h-4.8"/>`,
  settings: html`<circle cx="12" cy="12" r="2.8"/><path d="M10.4 5.5 10.7 3.1 13.3 3.1 13.6 5.5 15.5 6.3 17.4 4.8 19.2 6.6 17.7 8.5 18.5 10.4 20.9 10.7 20.9 13.3 18.5 13.6 17.7 15.5 19.2 17.4 17.4 19.2 15.5 17.7 13.6 18.5 13.3 20.9 10.7 20.9 10.4 18.5 8.5 17.7 6.6 19.2 4.8 17.4 6.3 15.5 5.5 13.6 3.1 13.3 3.1 10.7 5.5 10.4 6.3 8.5 4.8 6.6 6.6 4.8 8.5 6.3z"/>`,
  home: html`<path d="m4 11 8-7 8 7v9H4z"/>`,
  folder: html`<path d="M4 6h6l2 2h8v11H4z"/>`,
  plus: html`<path d="M12 5v14M5 12h14"/>`,
  layers: html`<path d="m12 4 8 4-8 4-8-4zM4 12l8 4 8-4M4 16l8 4 8-4"/>`,
  compass: html`<circle cx="12" cy="12" r="8.5"/><path d="m15.3 8.7-2 4.6-4.6 2 2-4.6z"/>`,
  user: html`<circle cx="12" cy="8" r="4"/><path d="M4.5 20c.8-3.8 3.6-5.7 7.5-5.7s6.7 1.9 7.5 5.7"/>`,
  document: html`<path d="M13.5 3.5h-6A1.5 1.5 0 0 0 6 5v14a1.5 1.5 0 0 0 1.5 1.5h9A1.5 1.5 0 0 0 18 19V8zM13.5 3.5V8H18M9.3 12.5h5.4M9.3 16h5.4"/>`,
  arrow: html`<path d="M4.5 12h15M13.5 6l6 6-6 6"/>`,
  chevron: html`<path d="m9.5 6 6 6-6 6"/>`,
  back: html`<path d="m14.5 6-6 6 6 6"/>`,
  link: html`<path d="M10 14a4 4 0 0 0 5.7 0l3.1-3.1a4 4 0 0 0-5.7-5.7L12 6.3M14 10a4 4 0 0 0-5.7 0l-3.1 3.1a4 4 0 0 0 5.7 5.7l1.1-1.1"/>`,
  upload: html`<path d="M12 15.5V4M7.3 8.7 12 4l4.7 4.7"/>${tray}`,
  clipboard: html`<path d="M9 5.5H7A1.5 1.5 0 0 0 5.5 7v12A1.5 1.5 0 0 0 7 20.5h10a1.5 1.5 0 0 0 1.5-1.5V7A1.5 1.5 0 0 0 17 5.5h-2"/><rect x="9" y="3.5" width="6" height="4" rx="1.2"/><path d="M9 12h6M9 16h4"/>`,
  sparkles: html`<path d="M10.5 4.5c1 5 2.5 6.5 7.5 7.5-5 1-6.5 2.5-7.5 7.5-1-5-2.5-6.5-7.5-7.5 5-1 6.5-2.5 7.5-7.5zM18.5 3.5v4M16.5 5.5h4"/>`,
  play: html`<path d="M7.5 5v14L19 12z"/>`,
  pause: html`<rect x="6" y="5" width="4" height="14" rx="1"/><rect x="14" y="5" width="4" height="14" rx="1"/>`,
  scissors: html`<circle cx="7" cy="7" r="2.5"/><circle cx="7" cy="17" r="2.5"/><path d="m9.1 8.4 10.9 8.1M9.1 15.6 20 7.5"/>`,
  shield: html`<path d="M12 3.5 19 6v5.5c0 4.4-2.7 7.4-7 9-4.3-1.6-7-4.6-7-9V6zM9 12l2.2 2.2 4-4.2"/>`,
  x: html`<path d="m6 6 12 12M18 6 6 18"/>`,
  zoom: html`${lens}<path d="M10.8 8.2v5.2M8.2 10.8h5.2"/>`,
  search: lens,
  trash: html`<path d="M4.5 7h15M9.5 7V4.5h5V7M6.5 7l1 13h9l1-13"/>`,
  info: html`<circle cx="12" cy="12" r="8.5"/><path d="M12 11.5v4.5M12 8v.1"/>`,
  download: html`<path d="M12 4v11.5M7.3 10.8 12 15.5l4.7-4.7"/>${tray}`,
  help: html`<circle cx="12" cy="12" r="8.5"/><path d="M9.6 9.5a2.5 2.5 0 1 1 3.5 2.4c-.7.3-1.1.8-1.1 1.6M12 16.3v.1"/>`,
  phone: html`<rect x="6" y="3" width="12" height="18" rx="2.8"/><path d="M10.5 17.8h3"/>`,
  check: html`<path d="m4.5 12.5 5 5L19.5 7"/>`,
  clock: html`<circle cx="12" cy="12" r="8.5"/><path d="M12 7v5l3.3 2"/>`,
  external: html`<path d="M10.5 5H6.5A1.5 1.5 0 0 0 5 6.5v11A1.5 1.5 0 0 0 6.5 19h11a1.5 1.5 0 0 0 1.5-1.5v-4M14 4.5h5.5V10M19.5 4.5 11.5 12.5"/>`,
  caption: html`<rect x="3.5" y="5.5" width="17" height="13" rx="2.8"/><path d="M7 14.5h5.5M15.5 14.5H17"/>`,
  text: html`<path d="M5 6.5h14M12 6.5v12"/>`,
  crop: html`<path d="M7 3v14h14M3 7h14v14"/>`,
  volume: html`${speaker}<path d="M15.2 9.3a4 4 0 0 1 0 5.4M18 6.7a7.8 7.8 0 0 1 0 10.6"/>`,
  mute: html`${speaker}<path d="m15.5 9.5 5 5M20.5 9.5l-5 5"/>`,
  wifi: html`<path d="M3 9.5a13 13 0 0 1 18 0M6 13a8.6 8.6 0 0 1 12 0M9 16.4a4.3 4.3 0 0 1 6 0M12 19.5v.1"/>`,
} satisfies Record<string, Markup>;

/**
 * The union of the names drawn above. `satisfies` checks the values and keeps the literal keys; a
 * type annotation on `drawings` would lose them.
 */
export type IconName = keyof typeof drawings;

/**
 * A map knows no inherited keys. With `drawings[name]`, a name such as `constructor` would find a
 * function, and `??` in `icon` would not fall back.
 */
const drawn = new Map<string, Markup>(Object.entries(drawings));

/** An icon in the colour of the text around it, 22 pixels unless a style sheet says otherwise. An unknown name gives "sparkles". */
export function icon(name: string): Markup {
  // The drawing is `Markup`, so it goes in as elements; a plain string would be escaped and show
  // as text. Because of `aria-hidden`, a button with nothing but an icon needs a name of its own.
  return html`<svg class="icon" viewBox="0 0 24 24" width="22" height="22" fill="none" stroke="currentColor" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${drawn.get(name) ?? drawings.sparkles}</svg>`;
}

/** Draws the icon into every element below `root` that names one in `data-icon`. */
export function hydrateIcons(root: ParentNode = document): void {
  // `root` itself is not among the matches. The list is fixed before the first write, so replacing
  // contents doesn't disturb the loop.
  for (const element of root.querySelectorAll('[data-icon]')) {
    // Whatever the element held is replaced, so a label belongs beside it, not in it. An empty
    // name gives sparkles.
    setMarkup(element, icon(element.getAttribute('data-icon') ?? ''));
  }
}
