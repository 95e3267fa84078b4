// The library is large: this module is only loaded with `import()`, and names what it needs so that the rest is left out.
import { BlobSource, EncodedPacketSink, Input, MATROSKA, MP4, QTFF, WEBM } from 'mediabunny';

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

/** A piece of decoded sound: it lasts until the next one, or to the end. */
export interface SoundPiece {
  /** The second of the video at which it begins. */
  start: number;
  /** Where it begins in what a decoder answers, in seconds. */
  decodedFrom: number;
}

/** Seconds without a packet that are a gap. Less is a recorder's uneven clock. */
const LEAST_GAP = 0.1;
/** Seconds of silence above which a container's times are taken for broken. */
const MOST_SILENCE = 600;

/**
 * Where in a video its decoded sound belongs: one piece at 0 when the container doesn't say. Screen recorders, messengers
 * and editors write sound tracks that begin late or have gaps, and a decoder answers one sample right after the other.
 */
export async function soundPieces(file: Blob, decodedSeconds: number): Promise<SoundPiece[]> {
  const whole = { start: 0, decodedFrom: 0 };
  const input = open(file);
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) return [whole];
    whole.start = Math.min(MOST_SILENCE, Math.max(0, await track.getFirstTimestamp()));
    const missing = (await track.computeDuration()) - whole.start - decodedSeconds;
    if (missing < LEAST_GAP || missing > MOST_SILENCE) return [whole];

    const pieces = [whole];
    let last = whole.start;
    let packetSeconds = LEAST_GAP;
    let silence = 0;
    const packets = new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true });
    for await (const { timestamp } of packets) {
      const step = timestamp - last;
      last = timestamp;
      if (step > packetSeconds + LEAST_GAP) {
        silence += step - packetSeconds;
        pieces.push({ start: timestamp, decodedFrom: timestamp - whole.start - silence });
      } else if (step > 0) packetSeconds = step;
    }
    // What a decoder leaves out for another reason, such as the end of a trimmed video, is no gap.
    return Math.abs(silence - missing) < LEAST_GAP ? pieces : [whole];
  } catch {
    return [whole];
  } finally {
    input.dispose();
  }
}

const open = (file: Blob) => new Input({ source: new BlobSource(file), formats: [MP4, QTFF, WEBM, MATROSKA] });
