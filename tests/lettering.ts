import type { Page } from 'playwright';

/** A piece of text that was drawn into a recording. */
interface Lettering {
  text: string;
  /** The family that was asked for first. */
  family: string;
  /** Whether that family had every syllable at that moment; if not, the device lent a font of its own. */
  hadSyllables: boolean;
  /** Left, top, width and height, in shares of the picture. */
  box: [number, number, number, number];
}

/** Notes from now on what the page writes into its recordings. The answer tells what that was so far. */
export async function watchLettering(page: Page): Promise<() => Promise<Lettering[]>> {
  const notes = await page.evaluateHandle(() => {
    const drawn = new Map<string, Lettering>();
    const recorded = new WeakSet<HTMLCanvasElement>();
    const { captureStream } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.captureStream = function (...rate) {
      recorded.add(this);
      return captureStream.apply(this, rate);
    };

    const ruler = new OffscreenCanvas(1, 1).getContext('2d');
    const outline = (syllable: string, families: string) => {
      if (ruler) ruler.font = `700 100px ${families}`;
      const size = ruler?.measureText(syllable);
      return [size?.width, size?.actualBoundingBoxAscent, size?.actualBoundingBoxLeft].join();
    };

    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, x, y, ...widest) {
      fillText.call(this, text, x, y, ...widest);
      if (!recorded.has(this.canvas)) return;
      const family = /px ([^,]+)/.exec(this.font)?.[1] ?? '';
      const hadSyllables = (text.match(/[가-힣]/g) ?? []).every(
        syllable => outline(syllable, `${family}, monospace`) !== outline(syllable, 'monospace'),
      );
      const size = this.measureText(text);
      const place = (right: number, down: number) => {
        const point = this.getTransform().transformPoint({ x: x + right, y: y + down });
        return [point.x / this.canvas.width, point.y / this.canvas.height] as const;
      };
      const [left, top] = place(-size.actualBoundingBoxLeft, -size.actualBoundingBoxAscent);
      const [right, bottom] = place(size.actualBoundingBoxRight, size.actualBoundingBoxDescent);
      const box: Lettering['box'] = [left, top, right - left, bottom - top];
      drawn.set(`${text} ${hadSyllables}`, { text, family, hadSyllables, box });
    };
    return drawn;
  });
  return () => notes.evaluate(drawn => [...drawn.values()]);
}

/** How much the brightness varies inside a lettering's box in the middle of a finished file: 0 where it is blank. */
export function contrastInFile(page: Page, file: Buffer, { box }: Lettering): Promise<number> {
  return page.evaluate(
    async ({ base64, box: [left, top, width, height] }) => {
      const src = URL.createObjectURL(await (await fetch(`data:video/webm;base64,${base64}`)).blob());
      const player = Object.assign(document.createElement('video'), { muted: true, src });
      await new Promise(resolve => player.addEventListener('loadeddata', resolve, { once: true }));
      player.currentTime = player.duration / 2;
      await new Promise(resolve => player.addEventListener('seeked', resolve, { once: true }));
      const { videoWidth: across, videoHeight: down } = player;
      const surface = new OffscreenCanvas(across, down).getContext('2d');
      surface?.drawImage(player, 0, 0);
      const pixels = surface?.getImageData(left * across, top * down, width * across, height * down).data ?? [];
      const greens = Array.from(pixels).filter((_, at) => at % 4 === 1);
      const mean = greens.reduce((sum, level) => sum + level, 0) / greens.length;
      return greens.reduce((sum, level) => sum + Math.abs(level - mean), 0) / greens.length / 255;
    },
    { base64: file.toString('base64'), box },
  );
}
