// Makes the files that the simulated video site plays, in simulator/site/clips: node scripts/assets/site-clips.mjs
//
// Needs `npm install` and Debian's ffmpeg with any font.
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const load = async path => (await runnerImport(fileURLToPath(import.meta.resolve(`../../simulator/${path}`)))).module;
const { clips, clipAddress } = await load('site/clips.ts');
const { captionsOf } = await load('site/captions.ts');
const { speak, wavFile } = await load('phone/voice.ts');

/** A voice that speaks when the captions do, over the clip's own tone. */
function sound({ seconds, tone = 0 }) {
  const voice = speak(captionsOf('korean', seconds), seconds, 'Sohee');
  const step = (2 * Math.PI * tone * seconds) / voice.length;
  return Buffer.from(wavFile(voice.map((level, index) => level + 0.15 * Math.sin(step * index))));
}

/** The clip's colour, and in the middle the running second. */
function picture({ seconds, width, height, color }) {
  const size = Math.min(width, height) / 4;
  const second = `drawtext=text='%{eif\\:t\\:d}':fontcolor=white:fontsize=${size}:x=(w-tw)/2:y=(h-th)/2`;
  return `color=c=${color}:s=${width}x${height}:r=30:d=${seconds},format=rgb24,${second}`;
}

for (const [name, clip] of Object.entries(clips)) {
  const options = [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', picture(clip), '-f', 'wav', '-i', '-'],
    ...['-vf', 'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p'],
    ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
    ...['-c:v', 'libx264', '-preset', 'slow', '-crf', '32', '-g', '60', '-c:a', 'aac', '-b:a', '16k'],
    ...['-fflags', '+bitexact', '-movflags', '+faststart', fileURLToPath(clipAddress(name))],
  ];
  execFileSync('ffmpeg', options, { input: sound(clip), stdio: ['pipe', 'inherit', 'inherit'] });
}
