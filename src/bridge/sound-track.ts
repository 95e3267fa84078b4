// The library is large: this module is only loaded with `import()`, and names what it needs so that the rest is left out.
import { BlobSource, Input, MATROSKA, MP4, QTFF, WEBM } from 'mediabunny';

/** What the container says of a video's sound. Fails on a container that it does not know. */
export async function findSoundTrack(file: Blob): Promise<'readable' | 'unreadable' | 'none'> {
  const input = open(file);
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) return 'none';
    return (await track.canDecode()) ? 'readable' : 'unreadable';
  } finally {
    input.dispose();
  }
}

/**
 * The second of a video at which its sound track begins, 0 when the container doesn't say. Screen recorders and editors
 * write tracks that begin late, and a decoder answers them from their first sample.
 */
export async function soundStart(file: Blob): Promise<number> {
  const input = open(file);
  try {
    const track = await input.getPrimaryAudioTrack();
    return Math.max(0, (await track?.getFirstTimestamp()) ?? 0);
  } catch {
    return 0;
  } finally {
    input.dispose();
  }
}

const open = (file: Blob) => new Input({ source: new BlobSource(file), formats: [MP4, QTFF, WEBM, MATROSKA] });
