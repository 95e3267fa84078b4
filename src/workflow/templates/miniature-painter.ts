/*
 * Paints the miniature of a template as a JPEG, by composing one frame from sample texts and a
 * sample picture. The picture is loaded once and shared by all calls, while each call gets a
 * canvas of its own. Neither a missing picture nor missing fonts stop the painting.
 */
import type { CaptionPreset, TemplateKind } from '../../model/look';
import { composeFrame } from '../../render/frame/layout-renderer';
import type { StillPicture } from '../../render/picture/picture';
import { ensureTextFonts } from '../../render/text/text-settings';

// A miniature is drawn by the painter of the finished file, so that the two can't differ.

const SIZE = { width: 360, height: 640 };

const captions: Partial<Record<TemplateKind, string>> = {
  graphic: '이 장면에서 발견한\n나만의 한마디',
  comment: '이 장면, 나만 이렇게 느꼈나요?',
};

/**
 * Holds the promise rather than the picture, so that miniatures painted at the same time share one
 * load. A failed load resolves to undefined and is kept in the same way.
 */
let still: Promise<StillPicture | undefined> | undefined;

/** Without its picture a miniature still shows the arrangement. */
async function loadStill(): Promise<StillPicture | undefined> {
  const image = Object.assign(new Image(), { src: 'assets/template-sample.webp' });
  try {
    await image.decode();
  } catch {
    return undefined;
  }
  const { naturalWidth: width, naturalHeight: height } = image;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')?.drawImage(image, 0, 0);
  // The canvas also carries its size under the names that a video element uses.
  return Object.assign(canvas, { videoWidth: width, videoHeight: height });
}

/** Answers the picture as a data address. */
export async function paintMiniature({ id, headline, layout }: CaptionPreset): Promise<string> {
  const view = {
    style: id,
    headline: headline || '나만의 핵심 장면',
    caption: (layout && captions[layout.kind]) ?? '영상의 자막 문구가 들어갑니다',
    channelName: '내 채널',
    fit: 'cover',
    ratio: '9:16',
  } as const;
  still ??= loadStill();
  // The two loads run side by side. A font failure is swallowed, so the text is then drawn with
  // whatever fonts there are.
  const [picture] = await Promise.all([still, ensureTextFonts(view).catch(() => undefined)]);
  // The size has to agree with the ratio in `view`: 360 / 9 and 640 / 16 are both 40.
  const canvas = Object.assign(document.createElement('canvas'), SIZE);
  const surface = canvas.getContext('2d', { alpha: false });
  if (surface) composeFrame(surface, { view, picture });
  return canvas.toDataURL('image/jpeg', 0.95);
}
