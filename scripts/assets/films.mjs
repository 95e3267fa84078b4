// Films the sample videos and their posters into public/assets: node scripts/assets/films.mjs [file name]
//
// Needs `npm install` and Debian's chromium, ffmpeg and espeak-ng. Takes a few minutes.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { compose, RATE, speak } from './film/sound.mjs';
import { openStudio } from './film/studio.mjs';

const FRAMES_PER_SECOND = 30;

/** `wait`: seconds from the start of a shot to its sentence. */
const films = [
  {
    file: 'sample.mp4',
    poster: 'source.webp',
    wait: 0.55,
    shots: [
      { scene: 'canal', seconds: 5.4, says: '비가 그친 저녁, 작은 종이배가 길을 나섭니다.' },
      { scene: 'dew', seconds: 4.2, says: '풀잎 끝에도, 불빛이 맺힙니다.' },
      { scene: 'lantern', seconds: 5, says: '흔들려도 괜찮아요. 불은 꺼지지 않으니까요.' },
      { scene: 'bridge', seconds: 5.4, says: '빠른 기차는 먼저 보내고, 나는 나의 리듬으로 갑니다.' },
      { scene: 'above', seconds: 3.8, says: '위에서 보니, 혼자가 아니었네요.' },
      { scene: 'sea', seconds: 5.2, says: '그리고 마침내, 바다입니다.' },
    ],
  },
  {
    /** Six moments of two seconds: the example ranking cuts it at these places. */
    file: 'template-sample.mp4',
    poster: 'template-sample.webp',
    wait: 0.35,
    shots: [
      { scene: 'sea', seconds: 2, says: '드디어 바다.' },
      { scene: 'lantern', seconds: 2, says: '잠깐 쉬어요.' },
      { scene: 'above', seconds: 2, says: '위에서 보면.' },
      { scene: 'dew', seconds: 2, says: '작은 불빛.' },
      { scene: 'canal', seconds: 2, says: '이제 출발.' },
      { scene: 'bridge', seconds: 2, says: '천천히 가요.' },
    ],
  },
];

const assets = join(import.meta.dirname, '../../public/assets');

/**
 * Lays the sentences on one timeline: each begins `wait` after its own shot does. In the first
 * film the second sentence starts at 5.4 + 0.55 = 5.95 seconds. After the last shot `start` holds
 * the length of the whole film, 29 seconds there, and goes to `compose` with the sentences.
 */
function sound({ shots, wait }) {
  let start = 0;
  const sentences = shots.map(({ says, seconds }) => {
    const sentence = { start: start + wait, samples: speak(says, 165) };
    start += seconds;
    return sentence;
  });
  return compose(sentences, start);
}

async function film({ shoot }, { file, poster, shots, wait }, folder) {
  // The sound goes through a file because the encoder's standard input carries the pictures.
  const samples = join(folder, `${file}.pcm`);
  await writeFile(samples, sound({ shots, wait }));
  const encoder = spawn('ffmpeg', encoding(samples, join(assets, file)), { stdio: ['pipe', 'inherit', 'inherit'] });
  for (const { scene, seconds } of shots) {
    // Time starts at 0 again in each shot, so every scene plays from its beginning: 4.2 seconds
    // give 126 frames. Rounding keeps a product that lands just above a whole number from adding a
    // frame.
    for (let frame = 0; frame < Math.round(seconds * FRAMES_PER_SECOND); frame++) {
      const picture = await shoot(scene, frame / FRAMES_PER_SECOND, 'image/jpeg');
      // A false answer means that the pipe's buffer is full; waiting keeps frames from piling up
      // in memory when the encoder is slower than the browser.
      if (!encoder.stdin.write(picture)) await once(encoder.stdin, 'drain');
    }
  }
  encoder.stdin.end();
  // Ending the input lets ffmpeg finish the file, and only its exit code tells whether it did. The
  // poster is made after that, from the first frame of the first shot.
  const [code] = await once(encoder, 'close');
  if (code !== 0) throw new Error(`ffmpeg ended with ${code} while it wrote ${file}`);
  await writeFile(join(assets, poster), await shoot(shots[0].scene, 0, 'image/webp', 0.82));
}

/**
 * Options before an `-i` describe that input, so their order matters. The frame rate must be the
 * one that `film` paints at, or picture and sound drift apart. The scale filter converts the JPEG
 * colours to BT.709 in TV range, and the colour flags tell players so. `-g` allows at most one
 * second between key frames.
 */
function encoding(samples, target) {
  // `spawn` takes only strings as arguments, and some of these are numbers.
  return [
    ...['-v', 'error', '-y', '-f', 'image2pipe', '-c:v', 'mjpeg', '-framerate', FRAMES_PER_SECOND, '-i', '-'],
    ...['-f', 's16le', '-ar', RATE, '-ac', 2, '-i', samples],
    ...['-vf', 'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p'],
    ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
    ...['-c:v', 'libx264', '-preset', 'veryslow', '-crf', 25, '-g', FRAMES_PER_SECOND, '-aq-mode', 3],
    ...['-c:a', 'aac', '-b:a', '96k', '-movflags', '+faststart', '-shortest', target],
  ].map(String);
}

const folder = await mkdtemp(join(tmpdir(), 'films-'));
const studio = await openStudio();
// Browser and temporary folder go away even when a film fails.
try {
  const wanted = process.argv[2];
  for (const one of films) if (!wanted || wanted === one.file) await film(studio, one, folder);
} finally {
  await studio.close();
  await rm(folder, { recursive: true });
}
