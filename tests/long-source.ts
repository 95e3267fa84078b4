/*
 * Builds a long video cheaply by copying the encoded packets of a short one. Packets flow from the
 * input's tracks through a generator that shifts their times, and on into the output's two
 * sources. Tracks must be added before the output starts, and finalizing must come after the last
 * packet.
 */
import {
  EncodedAudioPacketSource,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  FilePathSource,
  FilePathTarget,
  Input,
  type InputTrack,
  MP4,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';

/** Writes an MP4 file (H.264 with AAC) several times in a row into a new one, without encoding it anew. */
export async function repeatVideo(path: string, times: number, target: string): Promise<void> {
  const input = new Input({ source: new FilePathSource(path), formats: [MP4] });
  try {
    const [video, audio] = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()];
    const [videoConfig, audioConfig] = [await video?.getDecoderConfig(), await audio?.getDecoderConfig()];
    // A missing track leaves its config undefined as well, so this one check covers both before an
    // output is created.
    if (!video || !audio || !videoConfig || !audioConfig) throw new Error(`${path} lacks its picture or its sound.`);
    const [pictures, sound] = [new EncodedVideoPacketSource('avc'), new EncodedAudioPacketSource('aac')];
    const output = new Output({ format: new Mp4OutputFormat(), target: new FilePathTarget(target) });
    output.addVideoTrack(pictures);
    output.addAudioTrack(sound);
    await output.start();
    // The packets are not encoded here, so the output learns from the decoder config how they are
    // to be read. Awaiting each add lets the writer slow down the reading.
    for await (const packet of repeated(video, times)) await pictures.add(packet, { decoderConfig: videoConfig });
    for await (const packet of repeated(audio, times)) await sound.add(packet, { decoderConfig: audioConfig });
    await output.finalize();
  } finally {
    // Packets are read from the input while the output is written, so it can be released only
    // here, after finalizing or after an error.
    input.dispose();
  }
}

async function* repeated(track: InputTrack, times: number) {
  // Each round starts where the one before ended. With a track of 10 seconds and three rounds, the
  // packet at 2.5 comes out at 2.5, 12.5 and 22.5.
  const seconds = await track.computeDuration();
  for (let round = 0; round < times; round++) {
    for await (const packet of new EncodedPacketSink(track).packets()) {
      // What an encoder puts before the start is never played.
      if (packet.timestamp >= 0) yield packet.clone({ timestamp: packet.timestamp + round * seconds });
    }
  }
}
