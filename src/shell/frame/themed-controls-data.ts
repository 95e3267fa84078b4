import { validColor } from '../../model/look';

/** The palette of the colour dialog, in its order. */
export const colorChoices = [
  { value: '#ffffff', name: '흰색' },
  { value: '#f7f3e9', name: '크림' },
  { value: '#111b34', name: '남색' },
  { value: '#111111', name: '검정' },
  { value: '#254bf4', name: '파랑' },
  { value: '#ff785e', name: '코랄' },
  { value: '#b8f17f', name: '연두' },
  { value: '#bfa8ef', name: '보라' },
  { value: '#f7df58', name: '노랑' },
  { value: '#53d9e9', name: '하늘' },
] as const;

/** Red, green and blue, each 0 to 255. */
type Channels = readonly [red: number, green: number, blue: number];

/** The channels of a colour; white for anything that is none. */
export function colorRGB(value: unknown): Channels {
  if (!validColor(value)) return [255, 255, 255];
  const channel = (start: number) => Number.parseInt(value.slice(start, start + 2), 16);
  return [channel(1), channel(3), channel(5)];
}

/** The colour of three whole channel values, in lower case. */
export function rgbColor(values: Channels): string {
  return `#${values.map(value => value.toString(16).padStart(2, '0')).join('')}`;
}
