// The files that the site's videos play. After a change here: node scripts/assets/site-clips.mjs

interface Clip {
  seconds: number;
  width: number;
  height: number;
  /** The picture is this colour, with the running second in its middle. */
  color: string;
  /** Hertz of a steady tone under the voice. Without one, the pauses are silent. */
  tone?: number;
}

const upright = { width: 360, height: 640 };
const wide = { width: 640, height: 360 };

export const clips = {
  red: { seconds: 8, ...upright, color: '#c03030', tone: 300 },
  'red-large': { seconds: 8, width: 720, height: 1280, color: '#c03030', tone: 300 },
  green: { seconds: 9, ...upright, color: '#30a040', tone: 500 },
  blue: { seconds: 10, ...wide, color: '#3050c0', tone: 700 },
  yellow: { seconds: 11, ...upright, color: '#c0a020', tone: 900 },
  purple: { seconds: 14, ...wide, color: '#9030b0', tone: 1100 },
  teal: { seconds: 34, ...wide, color: '#20a0a0', tone: 1300 },
  talk: { seconds: 186, ...wide, color: '#505860' },
} satisfies Record<string, Clip>;

export type ClipName = keyof typeof clips;

/** These five and their rank cards just fit into one short. */
export const shortClips = ['red', 'green', 'blue', 'yellow', 'purple'] as const;

/** A video's length; 0 for a live stream. */
export const secondsOf = ({ clip }: { clip?: ClipName }): number => (clip ? clips[clip].seconds : 0);

/** Where the file is: an address to fetch in a page, a file address in Node. */
export const clipAddress = (name: ClipName): URL => new URL(`./clips/${name}.mp4`, import.meta.url);
