/*
 * Checks the simulated phone from the page's side, through Capacitor's own plugin proxies. One
 * phone is installed before Capacitor loads; each test then installs its own, so calls and
 * listeners start anew while the proxies stay the same. Two helpers record a real video and write
 * it to the phone's cache, from where the library saves it. Tests about a restart install twice
 * with one random storage name, which keeps their data apart from other tests.
 */
import { expect, test, vi } from 'vitest';
import type {
  AppIntakePlugin,
  AudioChunksPlugin,
  DeviceVideoLibraryPlugin,
  OnDeviceLlmPlugin,
  OnDeviceTtsPlugin,
  YouTubeOriginalPlugin,
} from '../../src/bridge/plugins';
import { base64Of, bytesOf } from '../../src/shared/base64';
import { clipAddress } from '../site/clips';
import { installPhone, PhoneError } from './install';
import { wavFile } from './voice';

// Has to run before the dynamic imports below. Static imports of Capacitor would be evaluated
// ahead of this call, and its core would load without a phone to find.
installPhone();
const { Capacitor, registerPlugin } = await import('@capacitor/core');
const { Filesystem, Directory } = await import('@capacitor/filesystem');
const intake = registerPlugin<AppIntakePlugin>('AppIntake');
const audio = registerPlugin<AudioChunksPlugin>('AudioChunks');
const library = registerPlugin<DeviceVideoLibraryPlugin>('DeviceVideoLibrary');
const originals = registerPlugin<YouTubeOriginalPlugin>('YouTubeOriginal');
const languageModel = registerPlugin<OnDeviceLlmPlugin>('OnDeviceLlm');
const speech = registerPlugin<OnDeviceTtsPlugin>('OnDeviceTts');

/** Moving colour with the given width, as a real video file. */
async function film(width = 90): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = 160;
  const context = canvas.getContext('2d');
  const recorder = new MediaRecorder(canvas.captureStream(30));
  const pieces: Blob[] = [];
  // Set up before recording starts, so that the stop event can't be missed.
  const stopped = new Promise(resolve => {
    recorder.onstop = resolve;
  });
  // A canvas stream gets a new frame when the canvas is painted, so the changing colour keeps
  // pictures coming until the recorder has stopped.
  const paint = setInterval(() => {
    if (context) context.fillStyle = `hsl(${performance.now() % 360} 90% 50%)`;
    context?.fillRect(0, 0, width, 160);
  }, 30);
  // A busy encoder takes its time until it has a picture.
  recorder.ondataavailable = ({ data }) => {
    pieces.push(data);
    // An empty piece doesn't end the film. Stopping delivers one more piece, and the state check
    // keeps that one from stopping the recorder a second time.
    if (data.size && recorder.state === 'recording') recorder.stop();
  };
  // The time slice asks for a piece about every 500 ms. Without it, data would come only after a
  // stop, and the stop here waits for data.
  recorder.start(500);
  await stopped;
  clearInterval(paint);
  return new Blob(pieces, { type: 'video/webm' });
}

async function cacheFile(name: string, file: Blob): Promise<string> {
  const data = base64Of(await file.arrayBuffer());
  // With no encoding given, Filesystem takes the text as base64 and stores the decoded bytes.
  const { uri } = await Filesystem.writeFile({
    path: `exports/${name}`,
    data,
    directory: Directory.Cache,
    recursive: true,
  });
  return uri;
}

test('calls are written down, scripts answer in their place, errors keep their code', async () => {
  const phone = installPhone();
  expect(Capacitor.isNativePlatform()).toBe(true);
  phone.clipboard = '복사한 글';
  // The script wraps the real answer and adds a field, so the result shows that both the script
  // and the phone's own behaviour ran.
  const release = phone.script('AppIntake', 'readClipboard', async (_, real) => ({
    ...((await real()) as object),
    more: 1,
  }));
  expect(await intake.readClipboard()).toEqual({ text: '복사한 글', more: 1 });
  release();
  expect(await intake.readClipboard()).toEqual({ text: '복사한 글' });
  phone.script('AppIntake', 'readClipboard', () => {
    throw new PhoneError('안 돼요.', 'CANCELLED');
  });
  await expect(intake.readClipboard()).rejects.toMatchObject({ message: '안 돼요.', code: 'CANCELLED' });
  // One call for the wrapped answer, one for the plain one and one for the failure; running `real`
  // inside a script adds none.
  expect(phone.calls).toHaveLength(3);
  expect(phone.calls[0]).toEqual({ plugin: 'AppIntake', operation: 'readClipboard', argument: {} });
});

test('shared content is announced and handed out once', async () => {
  const phone = installPhone();
  const received = vi.fn();
  const listener = await intake.addListener('received', received);
  phone.share({ text: 'https://example.com', subject: '제목' });
  await expect.poll(() => received).toHaveBeenCalledOnce();
  expect(await intake.consume()).toEqual({ text: 'https://example.com', subject: '제목' });
  expect(await intake.consume()).toEqual({});
  await listener.remove();
  phone.share({ text: '다시' });
  // This round trip gives a stray event time to arrive before the listener's count is checked
  // again.
  await intake.consume();
  expect(received).toHaveBeenCalledOnce();
});

test('the sound of a file sent in pieces comes back as samples and peaks', async () => {
  installPhone();
  // Two seconds at 16,000 samples a second: the first silent, the second a sine with a peak of
  // 0.5.
  const wave = Float32Array.from({ length: 32000 }, (_, at) => (at < 16000 ? 0 : 0.5 * Math.sin(at / 5)));
  const file = wavFile(wave);
  const requestId = 'sound';
  const send = (offset: number, end: number, job = requestId) =>
    audio.append({ requestId: job, offset, data: base64Of(file.slice(offset, end)) });
  await audio.create({ requestId, size: file.byteLength });
  await send(0, 30000);
  // Pieces have to join up. After 30,000 bytes the next offset must be 30,000, so 40,000 is
  // refused; the refusal leaves the job usable, as the right piece is accepted afterwards.
  await expect(send(40000, 50000)).rejects.toMatchObject({ code: 'BAD_OFFSET' });
  await expect(audio.read({ requestId, start: 0, end: 1 })).rejects.toMatchObject({ code: 'INCOMPLETE' });
  await send(30000, file.byteLength);

  const { sampleRate, pcm } = await audio.read({ requestId, start: 1, end: 1.5 });
  const samples = new Int16Array(bytesOf(pcm).buffer);
  expect(sampleRate).toBe(16000);
  expect(samples).toHaveLength(8000);
  // The read began at second 1, so its sample 100 is sample 16,100 of the wave. Dividing by 32,768
  // brings 16-bit values back to the range of -1 to 1.
  expect(Math.abs((samples[100] ?? 0) / 32768 - (wave[16100] ?? 0))).toBeLessThan(0.001);

  const { peaks } = await audio.peaks({ requestId, start: 0, end: 4, bins: 4 });
  // Four bins over four seconds give one each: silence, the sine, and two past the end of the
  // sound, which are 0. The defaults would fail the checks below, so a missing peak can't pass for
  // a right one.
  const [silent = 1, loud = 0, ...past] = new Float32Array(bytesOf(peaks).buffer);
  expect(silent).toBe(0);
  expect(loud).toBeCloseTo(0.5, 2);
  expect(past).toEqual([0, 0]);

  // Closed while the sound is still being decoded.
  await audio.create({ requestId: 'closed', size: file.byteLength });
  await send(0, file.byteLength, 'closed');
  // The expectation is attached before the close, so the rejection already has a handler when it
  // comes.
  const late = expect(audio.read({ requestId: 'closed', start: 0, end: 1 })).rejects.toMatchObject({
    code: 'CANCELLED',
  });
  await audio.close({ requestId: 'closed' });
  await late;
  await expect(send(0, 10, 'closed')).rejects.toMatchObject({ code: 'CANCELLED' });
});

test('a saved video outlives a restart, once for each request id, newest first', async () => {
  const storage = crypto.randomUUID();
  installPhone({ storage });
  const clip = await film();
  const save = async (name: string, requestId: string) =>
    library.save({ path: await cacheFile(name, clip), name, mime: 'video/webm', requestId });
  const first = await save('하나.webm', 'request-1');
  // Repeating a request id returns the first result instead of saving a second video.
  expect(await save('하나.webm', 'request-1')).toEqual(first);

  const phone = installPhone({ storage });
  expect(await save('하나.webm', 'request-1')).toEqual(first);
  await save('둘.webm', 'request-2');
  const page = await library.listVideos({ offset: 0, limit: 1 });
  expect(page).toMatchObject({ videos: [{ name: '둘.webm' }], hasMore: true, nextOffset: 1 });
  const rest = await library.listVideos({ offset: 1, limit: 5 });
  expect(rest).toMatchObject({ videos: [{ name: '하나.webm', uri: first.uri }], hasMore: false });
  const id = rest.videos[0]?.id ?? '';
  const { uri } = first;
  const played = await fetch(Capacitor.convertFileSrc(uri));
  expect((await played.blob()).size).toBe(clip.size);
  expect((await library.videoThumbnail({ id })).thumbnail).toMatch(/^data:image\/jpeg/);

  // Written to the cache before the storage counts as full, so that the refusal comes from `save`
  // and not from writing its source.
  const path = await cacheFile('셋.webm', clip);
  phone.storageFull = true;
  await expect(library.save({ path, name: '셋.webm', mime: 'video/webm' })).rejects.toMatchObject({
    code: 'STORAGE_FULL',
  });
  await library.deleteVideo({ id });
  expect((await library.listVideos({ offset: 0, limit: 5 })).videos).toHaveLength(1);
  await expect(fetch(Capacitor.convertFileSrc(uri))).rejects.toThrow();
  phone.storageFull = false;
  // The deleted video's request stays answered: the same result comes back, but the list still
  // holds one video.
  expect(await save('하나.webm', 'request-1')).toEqual(first);
  expect((await library.listVideos({ offset: 0, limit: 5 })).videos).toHaveLength(1);
});

test('an original arrives as a file that is gone after its release', async () => {
  const clip = await (await fetch(clipAddress('talk'))).blob();
  installPhone();
  const job = { requestId: 'original' };
  await originals.start({ ...job, videoId: 'abcdefghijk' });
  // The download is spread over 0.2 seconds by default, so it can't be done right after the start.
  expect((await originals.status(job)).state).not.toBe('done');
  await expect.poll(async () => (await originals.status(job)).state).toBe('done');
  const done = await originals.status(job);
  expect(done).toMatchObject({ videoId: 'abcdefghijk', progress: 100, width: 640, height: 360 });
  const address = Capacitor.convertFileSrc(done.uri ?? '');
  expect((await (await fetch(address)).blob()).size).toBe(clip.size);
  await originals.release(job);
  // The release revokes the object URL, so the very address that worked a moment ago must fail.
  await expect(fetch(address)).rejects.toThrow();

  await originals.start({ ...job, videoId: 'abcdefghijk' });
  await originals.cancel(job);
  // `cancel` only raises the signal; the job notices it at its next step, hence the poll.
  await expect.poll(async () => (await originals.status(job)).state).toBe('cancelled');
});

test('a stopped model download goes on where it stopped, also after a restart', async () => {
  const storage = crypto.randomUUID();
  installPhone({ storage });
  const half = Promise.withResolvers<void>();
  await languageModel.addListener('downloadProgress', ({ downloadedBytes, totalBytes }) => {
    // Stops at the halfway mark at the earliest, so the restarted phone must find at least half of
    // the bytes.
    if (downloadedBytes >= totalBytes / 2) half.resolve();
  });
  const stopped = expect(languageModel.downloadModel()).rejects.toMatchObject({ code: 'CANCELLED' });
  await half.promise;
  await languageModel.cancelDownload({});
  await stopped;

  installPhone({ storage });
  const { partialBytes, expectedBytes, installed } = await languageModel.modelInfo();
  expect(installed).toBe(false);
  expect(partialBytes).toBeGreaterThanOrEqual(expectedBytes / 2);
  const seen: number[] = [];
  await languageModel.addListener('downloadProgress', ({ downloadedBytes }) => seen.push(downloadedBytes));
  expect(await languageModel.downloadModel()).toMatchObject({ installed: true });
  // Even the smallest count after the restart lies above the stored one, which proves that the
  // download didn't begin again at 0.
  expect(Math.min(...seen)).toBeGreaterThan(partialBytes);
  const request = { requestId: 'r', systemPrompt: '', userPrompt: '첫 줄\n끝 줄', maxTokens: 10, unloadAfter: true };
  expect(await languageModel.generate(request)).toEqual({ requestId: 'r', content: '끝 줄' });
});

test('speech lasts as long as its segments, with silence between the sentences', async () => {
  installPhone();
  const cuts = [
    { start: 10, end: 16, texts: ['첫 번째 문장입니다.', '두 번째 문장이에요.'] },
    { start: 30, end: 31, texts: ['아주 짧은 구간에 들어가야 하는 긴 문장입니다.'] },
  ];
  const { duration, cues, audioBase64 } = await speech.synthesize({ language: 'ko', speaker: 'Sohee', cuts });
  // The cuts last 6 seconds and 1 second; the gap from 16 to 30 isn't part of the sound.
  expect(duration).toBe(7);
  expect(cues.map(({ text }) => text)).toEqual(cuts.flatMap(({ texts }) => texts));
  const [first, second, third] = cues.map(({ start, end }) => [start, end] as const);
  if (!first || !second || !third) throw new Error('Three sentences were asked for.');
  expect(second[0]).toBeGreaterThan(first[1]);
  expect(third[0]).toBeGreaterThanOrEqual(30);
  expect(third[1]).toBeLessThanOrEqual(31);

  // The context serves only as a decoder, so one frame is enough; its rate makes the decoded sound
  // 16,000 samples a second.
  const sound = await new OfflineAudioContext(1, 1, 16000).decodeAudioData(bytesOf(audioBase64).buffer);
  expect(sound.duration).toBeCloseTo(7, 2);
  // Cues use the video's times, while the sound begins with the first cut at second 10. Second
  // 10.5 is therefore sample 8,000. This holds within the first cut only.
  const loudest = (from: number, to: number) =>
    Math.max(
      ...sound
        .getChannelData(0)
        .subarray((from - 10) * 16000, (to - 10) * 16000)
        .map(Math.abs),
    );
  expect(loudest(...first)).toBeGreaterThan(0.1);
  // The margin of 0.01 seconds, 160 samples, keeps the edges of both sentences out of the pause.
  expect(loudest(first[1] + 0.01, second[0] - 0.01)).toBe(0);
});
