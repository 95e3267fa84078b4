import type { CaptionPreset } from '../../model/look';

export const isGraphic = ({ layout }: CaptionPreset) => !layout || layout.kind === 'graphic';

/** The three arrangements, each of which the screens describe in words of its own. */
export type Arrangement = 'boxed' | 'graphic' | 'split';

export function arrangementOf({ layout }: CaptionPreset): Arrangement {
  if (layout?.textBoxes) return 'boxed';
  return layout?.kind === 'graphic' ? 'graphic' : 'split';
}
