/** How many pictures are loaded at a time: each costs a decoder. */
const AT_ONCE = 2;

/**
 * Fills the images that name a video in `data-local-thumbnail`, two at a time, as they come near the screen.
 * Answers how to stop.
 */
export function mountVideoThumbnails(
  host: HTMLElement,
  loader: (id: string) => Promise<{ thumbnail?: string }>,
  { Observer = globalThis.IntersectionObserver }: { Observer?: typeof IntersectionObserver } = {},
): () => void {
  const images = [...host.querySelectorAll<HTMLImageElement>('img[data-local-thumbnail]')];
  const waiting: HTMLImageElement[] = [];
  let isStopped = false;
  let loading = 0;

  function loadNext(): void {
    while (!isStopped && host.isConnected && loading < AT_ONCE) {
      const image = waiting.shift();
      if (!image) return;
      loading++;
      void load(image).finally(() => {
        loading--;
        loadNext();
      });
    }
  }

  /** Shows the picture of an image's video. Without one, the card keeps its icon. */
  async function load(image: HTMLImageElement): Promise<void> {
    try {
      const { thumbnail } = await loader(image.dataset.localThumbnail ?? '');
      if (!thumbnail || isStopped || !host.isConnected || !image.isConnected) return;
      image.src = thumbnail;
      image.hidden = false;
    } catch {}
  }

  function queue(near: HTMLImageElement[]): void {
    waiting.push(...near);
    loadNext();
  }

  const observer =
    Observer &&
    new Observer(
      entries => {
        const near = entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target);
        for (const place of near) observer?.unobserve(place);
        queue(images.filter(image => near.includes(placeOf(image))));
      },
      { rootMargin: '100px' },
    );
  if (observer) for (const image of images) observer.observe(placeOf(image));
  else queue(images);

  return () => {
    isStopped = true;
    waiting.length = 0;
    observer?.disconnect();
  };
}

/** The element whose place on the screen stands for the image's: an image that is still hidden has none. */
const placeOf = (image: HTMLImageElement): Element => image.parentElement ?? image;
