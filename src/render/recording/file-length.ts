// The library is large: this module is only loaded with `import()`, and names what it needs so that the rest is left out.
import {
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  type EncodedPacket,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  type InputAudioTrack,
  type InputTrack,
  type InputVideoTrack,
  MP4,
  Mp4OutputFormat,
  Output,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny';
import type { KeptSegment } from '../../model/ranges';
import { playedSeconds } from '../../timeline/kept-time';

/**
 * Copies the packets of a WebM or MP4 recording, untouched, into a file of the same type that has a length and an index.
 * Only the kept segments play there, one after another, and those packets are left out that would make it last more than
 * `longest` seconds. Fails on a file or a codec that it does not know, and gives up when the signal aborts.
 */
export async function remux(recording: Blob, kept: KeptSegment[], longest: number, signal: AbortSignal): Promise<Blob> {
  const input = new Input({ source: new BlobSource(recording), formats: [MP4, WEBM] });
  const dispose = () => input.dispose();
  signal.addEventListener('abort', dispose);
  try {
    const isMp4 = (await input.getFormat()) === MP4;
    const format = isMp4 ? new Mp4OutputFormat({ fastStart: 'in-memory' }) : new WebMOutputFormat();
    const output = new Output({ format, target: new BufferTarget() });
    const copies: TrackCopy[] = [];
    for (const track of await input.getVideoTracks()) copies.push(await addVideoTrack(output, track));
    for (const track of await input.getAudioTracks()) copies.push(await addAudioTrack(output, track));
    await output.start();
    await Promise.all(copies.map(copy => copyPackets(copy, kept, longest)));
    await output.finalize();
    if (!output.target.buffer) throw new Error('The copy is empty.');
    return new Blob([output.target.buffer], { type: recording.type });
  } finally {
    signal.removeEventListener('abort', dispose);
    dispose();
  }
}

/** A track of the recording, and how to write its copy in the new file. */
interface TrackCopy {
  track: InputTrack;
  add(packet: EncodedPacket): Promise<void>;
  close(): void;
}

async function addVideoTrack(output: Output, track: InputVideoTrack): Promise<TrackCopy> {
  const [codec, decoderConfig] = await Promise.all([track.getCodec(), track.getDecoderConfig()]);
  if (!codec || !decoderConfig) throw new Error('The video codec is unknown.');
  const source = new EncodedVideoPacketSource(codec);
  output.addVideoTrack(source);
  return { track, add: packet => source.add(packet, { decoderConfig }), close: () => source.close() };
}

async function addAudioTrack(output: Output, track: InputAudioTrack): Promise<TrackCopy> {
  const [codec, decoderConfig] = await Promise.all([track.getCodec(), track.getDecoderConfig()]);
  if (!codec || !decoderConfig) throw new Error('The audio codec is unknown.');
  const source = new EncodedAudioPacketSource(codec);
  output.addAudioTrack(source);
  return { track, add: packet => source.add(packet, { decoderConfig }), close: () => source.close() };
}

/** Seconds between two packets. In a WebM file, a player that seeks takes one of the same millisecond for the other. */
const LEAST_STEP = 0.002;

async function copyPackets({ track, add, close }: TrackCopy, kept: KeptSegment[], longest: number): Promise<void> {
  const fileTime = (time: number) => playedSeconds({ cuts: kept }, time);
  let next = 0;
  for await (const packet of new EncodedPacketSink(track).packets()) {
    const middle = packet.timestamp + packet.duration / 2;
    // A picture that isn't kept is passed over in no time: those after it are drawn on it.
    if (track.type === 'audio' && !kept.some(({ start, end }) => middle >= start && middle < end)) continue;
    const timestamp = Math.max(next, fileTime(packet.timestamp));
    const end = Math.max(timestamp, fileTime(packet.timestamp + packet.duration));
    if (end > longest) break;
    await add(packet.clone({ timestamp, duration: end - timestamp }));
    next = timestamp + LEAST_STEP;
  }
  close();
}
