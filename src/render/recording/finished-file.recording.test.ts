/*
 * Records short videos with the browser's own recorder and checks what finishFile makes of them.
 * The recording helper gives both the raw file and the finished one. Their packets are then
 * compared byte by byte, and a real player opens them to check length, seeking and colours. The
 * last tests make the copy fail or stop halfway, where the recording itself or the abort reason
 * has to come back.
 */
import { ALL_FORMATS, BlobSource, EncodedPacketSink, Input } from 'mediabunny';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { findLength } from '../../bridge/video-length';
import { abortError, pause } from '../../shared/abort';
import { captureSurface, createFileRecorder } from './file-recorder';
import { finishFile } from './finished-file';
import { createRecordingWriter } from './recording-writer';
import { addHiddenPlayer, removePlayer, seekPlayer } from './source-player';

afterEach(() => vi.restoreAllMocks());

/**
 * One endless segment, so that no sound packet is dropped for lying outside the kept time.
 */
const WHOLE = [{ start: 0, end: Number.POSITIVE_INFINITY }];

/**
 * Records a red second, a pause and a green second, with a tone unless the file is to have no sound track. The red one can
 * stop `late`, by so many seconds.
 */
async function record(type: string, { hasSound = true, late = 0 } = {}) {
  const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 90 });
  const surface = canvas.getContext('2d', { alpha: false });
  const { stream, requestFrame } = captureSurface(canvas);
  const graph = new AudioContext();
  onTestFinished(() => graph.close());
  const tone = new OscillatorNode(graph);
  const destination = graph.createMediaStreamDestination();
  tone.connect(destination);
  tone.start();
  // A browser may create the graph suspended, and the tone would then stay silent.
  await graph.resume();
  const tracks = hasSound ? destination.stream.getTracks() : [];
  for (const track of tracks) stream.addTrack(track);

  const recorder = createFileRecorder(stream, type);
  const mix = { tracks, startMusic() {}, stopMusic() {} };
  const { signal } = new AbortController();
  const writer = createRecordingWriter(document.createElement('video'), recorder, mix, () => 0, signal);
  const draw = (fillStyle: string) => {
    Object.assign(surface ?? {}, { fillStyle });
    surface?.fillRect(0, 0, canvas.width, canvas.height);
    // Where the surface is captured on request, a drawing without this call never reaches the
    // stream.
    requestFrame();
  };
  const show = async (fillStyle: string, until: number) => {
    writer.resume();
    // The loop runs on the writer's seconds, not on the clock, and draws about 30 pictures a
    // second.
    while (writer.seconds() < until) {
      draw(fillStyle);
      await pause(33);
    }
  };
  await writer.start(() => draw('red'));
  await show('red', 1 + late);
  // With `late` at 0.6 red is drawn until 1.6, but the writer is told that the part ended at 1.
  writer.pause(late ? 1 : undefined);
  // Long enough to be noticed: if the pause counted, the file would last about 2.7 seconds instead
  // of 2.
  await pause(700);
  await show('lime', 2);
  // The order matters: the raw file is read only after the writer has finished.
  const [finished, raw] = [await writer.finish(writer.seconds()), recorder.file()];
  if (!finished || !raw) throw new Error('Nothing was recorded.');
  return { finished, raw };
}

/** The packets of each track. */
async function packetsOf(file: Blob) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  const tracks: Record<string, { type: string; bytes: string; time: number }[]> = {};
  for (const track of await input.getTracks()) {
    const packets = [];
    // The bytes are joined into text so that packets can be compared by plain equality.
    for await (const { type, data, timestamp } of new EncodedPacketSink(track).packets()) {
      packets.push({ type, bytes: data.join(), time: timestamp });
    }
    tracks[track.type] = packets;
  }
  return tracks;
}

/** A player that knows of the file's length only what the file states: one that has read on may have found it out. */
async function open(file: Blob, until = 'loadeddata'): Promise<HTMLVideoElement> {
  const player = addHiddenPlayer();
  onTestFinished(() => removePlayer(player));
  player.src = URL.createObjectURL(file);
  // For a file without a stated length, 'loadedmetadata' is the moment to ask, before the player
  // has read further.
  await new Promise(resolve => player.addEventListener(until, resolve));
  return player;
}

async function colourAt(player: HTMLVideoElement, time: number): Promise<string> {
  await seekPlayer(player, time, new AbortController().signal);
  const surface = new OffscreenCanvas(1, 1).getContext('2d');
  // The whole frame shrinks into one pixel. Comparing red with green, rather than exact values,
  // leaves room for what compression does to the colours.
  surface?.drawImage(player, 0, 0, 1, 1);
  const [red = 0, green = 0] = surface?.getImageData(0, 0, 1, 1).data ?? [];
  return red > green ? 'red' : 'green';
}

/** The names of an MP4 file's outermost boxes. */
async function boxesOf(file: Blob): Promise<string[]> {
  const bytes = await file.arrayBuffer();
  const names: string[] = [];
  // A box begins with its size in four bytes, header included, then its name in four letters. A
  // first box of 32 bytes thus puts the next one at 32.
  for (let at = 0; at < bytes.byteLength; at += new DataView(bytes).getUint32(at)) {
    names.push(new TextDecoder().decode(bytes.slice(at + 4, at + 8)));
  }
  return names;
}

test.each([
  { type: 'video/webm;codecs=vp9,opus', hasSound: true },
  { type: 'video/webm;codecs=vp8', hasSound: false },
  { type: 'video/mp4', hasSound: true },
])('$type over a pause keeps every picture, states its length and can be sought in', async ({ type, hasSound }) => {
  const { finished, raw } = await record(type, { hasSound });
  expect(finished.type).toBe(raw.type);
  // The index, 'moov', stands before the pictures in 'mdat' because the copy is written with its
  // fast start in memory.
  if (type === 'video/mp4') expect(await boxesOf(finished)).toEqual(['ftyp', 'moov', 'mdat']);

  const [recorded, copied] = [await packetsOf(raw), await packetsOf(finished)];
  expect(Object.keys(copied).sort()).toEqual(hasSound ? ['audio', 'video'] : ['video']);
  const bytesOf = (packets: { bytes: string }[] = []) => packets.map(({ bytes }) => bytes);
  // Same packets, same order: a picture left out would spoil those that are drawn on it.
  expect(bytesOf(copied.video)).toEqual(bytesOf(recorded.video));
  // A recorder that has written nothing yet goes on during the pause.
  expect(bytesOf(recorded.audio)).toEqual(expect.arrayContaining(bytesOf(copied.audio)));

  // Packets that would end after 1.5 are left out whole, so the length may fall a little short of
  // the limit but not pass it.
  const short = await open(await finishFile(finished, WHOLE, 1.5, new AbortController().signal));
  expect(short.duration).toBeLessThanOrEqual(1.5);
  expect(short.duration).toBeGreaterThan(1.3);

  const player = await open(finished);
  expect(Math.abs(player.duration - 2)).toBeLessThan(0.25);
  // A player is late with the frame of some seeks only.
  for (let round = 0; round < 20; round++) {
    // Going back and forth makes each seek cross the change of colour at one second.
    expect([await colourAt(player, 1.5), await colourAt(player, 0.5)]).toEqual(['green', 'red']);
  }
});

test.each(['video/webm', 'video/mp4'])('what a slow device records too late is not in the file of %s', async type => {
  const { finished } = await record(type, { late: 0.6 });
  const { video = [], audio = [] } = await packetsOf(finished);
  // A packet's time is its start, so the last one begins shortly before 2. A missing track counts
  // as 0 and fails too.
  for (const packets of [video, audio]) expect(Math.abs((packets.at(-1)?.time ?? 0) - 1.95)).toBeLessThan(0.15);
  // A seek finds the wrong one of two pictures that stand in the same millisecond.
  const times = video.map(({ time }) => Math.round(1000 * time));
  // The set drops repeated milliseconds, so the lists differ as soon as two pictures share one.
  expect(times).toEqual([...new Set(times)]);

  const player = await open(finished);
  // Red was drawn until 1.6, so red at 1.2 would mean that the late pictures had stayed.
  expect([await colourAt(player, 0.9), await colourAt(player, 1.2)]).toEqual(['red', 'green']);
});

test('a recording that cannot be copied is kept as it came, and a player can still find its length', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const { signal } = new AbortController();
  // Text is neither MP4 nor WebM, so the copy fails and the very same blob has to come back.
  const unreadable = new Blob(['x'.repeat(5000)], { type: 'video/webm' });
  expect(await finishFile(unreadable, WHOLE, 60, signal)).toBe(unreadable);

  const { raw } = await record('video/webm');
  const { video = [] } = await packetsOf(raw);
  // The device has room for the recording, but not for its copy.
  const { slice } = Blob.prototype;
  const lost = Object.assign(new Blob(), { arrayBuffer: () => Promise.reject(new Error('NotReadableError')) });
  // Slices of the raw recording still work, so it can be copied. Those of any other blob can't be
  // read, which makes the check of the copy's last byte fail.
  vi.spyOn(Blob.prototype, 'slice').mockImplementation(function (this: Blob, ...range) {
    return this === raw ? slice.apply(this, range) : lost;
  });
  expect(await finishFile(raw, WHOLE, 60, signal)).toBe(raw);

  const player = await open(raw, 'loadedmetadata');
  expect(player.duration).toBe(Number.POSITIVE_INFINITY);
  // With no digits asked for, half a second of difference is allowed. The last packet's time is
  // its start, a little before the real end.
  expect(await findLength(player)).toBeCloseTo(video.at(-1)?.time ?? 0, 0);
  expect(player.currentTime).toBe(0);

  const unloaded = await open(raw, 'loadedmetadata');
  const length = findLength(unloaded);
  // Emptying the player during the search must settle it with nothing instead of leaving it
  // waiting.
  unloaded.removeAttribute('src');
  unloaded.load();
  expect(await length).toBeUndefined();
});

test('a stop during the copy is a stop, not a reason to keep the recording', async () => {
  const recording = await (await fetch('/assets/sample.mp4')).blob();
  const controller = new AbortController();
  const stop = abortError('만들기를 중지했어요.');
  // The first read of the recording triggers the stop, so it arrives while the copy is under way.
  vi.spyOn(recording, 'slice').mockImplementation((...range) => {
    queueMicrotask(() => controller.abort(stop));
    return Blob.prototype.slice.apply(recording, range);
  });
  await expect(finishFile(recording, WHOLE, 60, controller.signal)).rejects.toBe(stop);
});
