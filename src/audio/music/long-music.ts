// The library is large: this module is only loaded with `import()`, and names what it needs so that the rest is left out.
import {
  ADTS,
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  FLAC,
  Input,
  MATROSKA,
  MP3,
  MP4,
  Mp3OutputFormat,
  Mp4OutputFormat,
  OGG,
  Output,
  QTFF,
  WAVE,
  WavOutputFormat,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny';

const FORMATS = [MP3, MP4, QTFF, WAVE, OGG, FLAC, ADTS, WEBM, MATROSKA];

/**
 * The first seconds of a file's sound, copied as they are; the file itself when it isn't longer. Fails on a file that the
 * library doesn't know.
 */
export async function beginningOf(file: Blob, seconds: number): Promise<Blob> {
  const input = new Input({ source: new BlobSource(file), formats: FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    const length = (await track?.getDurationFromMetadata()) ?? (await track?.computeDuration()) ?? 0;
    if (!track || length <= seconds) return file;
    const [codec, decoderConfig] = await Promise.all([track.getCodec(), track.getDecoderConfig()]);
    const formats = [new Mp3OutputFormat(), new WavOutputFormat(), new WebMOutputFormat(), new Mp4OutputFormat()];
    const format = codec && formats.find(known => known.getSupportedAudioCodecs().includes(codec));
    if (!format || !decoderConfig) throw new Error('The audio codec is unknown.');

    const output = new Output({ format, target: new BufferTarget() });
    const copy = new EncodedAudioPacketSource(codec);
    output.addAudioTrack(copy);
    await output.start();
    for await (const packet of new EncodedPacketSink(track).packets()) {
      if (packet.timestamp >= seconds) break;
      if (packet.timestamp >= 0) await copy.add(packet, { decoderConfig });
    }
    await output.finalize();
    if (!output.target.buffer) throw new Error('The copy is empty.');
    return new Blob([output.target.buffer]);
  } finally {
    input.dispose();
  }
}
