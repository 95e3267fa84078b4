// The library is large: this module is only loaded with `import()`, and names what it needs so that the rest is left out.
import { BlobSource, Input, MATROSKA, MP4, QTFF, WEBM } from 'mediabunny';

/** What the container says of a video's sound. Fails on a container that it does not know. */
export async function findSoundTrack(file: Blob): Promise<'readable' | 'unreadable' | 'none'> {
  const input = new Input({ source: new BlobSource(file), formats: [MP4, QTFF, WEBM, MATROSKA] });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) return 'none';
    return (await track.canDecode()) ? 'readable' : 'unreadable';
  } finally {
    input.dispose();
  }
}
