import { playwright } from '@vitest/browser-playwright';
import { defaultClientConditions } from 'vite';
import { defineConfig } from 'vitest/config';
import packages from './package.json' with { type: 'json' };
import { testBrowser } from './scripts/chromium.mjs';
import { offlinePlugin } from './scripts/offline-plugin.ts';
import { tinyModelsPlugin } from './simulator/speech/vite-plugin.ts';

/** Browser sign-in exists only on a few local addresses; this is the first of them. */
const STUDIO_PORT = 5173;

const browser = () => ({
  enabled: true,
  headless: true,
  screenshotFailures: false,
  provider: playwright({ launchOptions: testBrowser('--autoplay-policy=no-user-gesture-required') }),
  instances: [{ browser: 'chromium' as const }],
});

/** Tests of single modules, in a page. Vitest writes on the record that it is given. */
const pages = () => ({ browser: browser(), setupFiles: 'tests/fresh-storage.ts' });

/** Tests that drive the built studio from outside. */
const studio = { globalSetup: 'tests/setup.ts' };

/** Tests of rooms in the app's own frame: single modules in a page as well, but of several rooms. */
const inFrame = (kind: 'test' | 'bench') => `tests/in-frame/*.${kind}.ts`;

/** A recording drops frames when the machine is busy: such tests run after the others, one at a time. */
const recordings = ['**/*.recording.test.ts'];
const alone = (groupOrder: number) => ({
  fileParallelism: false,
  maxWorkers: 1,
  sequence: { groupOrder },
});

/** The font's own style sheet calls it "Pretendard Variable"; the studio knows it as Pretendard. */
const shortFontName = {
  postcssPlugin: 'short-font-name',
  Declaration: {
    'font-family'(family: { value: string }) {
      if (family.value === "'Pretendard Variable'") family.value = 'Pretendard';
    },
  },
};

export default defineConfig({
  base: './',
  appType: 'mpa',
  plugins: [offlinePlugin()],
  css: { postcss: { plugins: [shortFontName] } },
  server: { port: STUDIO_PORT },
  preview: { port: STUDIO_PORT },
  // What the build names after its content lies apart from the files that keep their names.
  // A browser that knows no preloading loads a module when it is imported, and needs no script for that.
  build: {
    target: 'es2023',
    assetsDir: 'parts',
    modulePreload: { polyfill: false },
    // The first page names all parts, and such names are smaller when they are compressed.
    rolldownOptions: { output: { hashCharacters: 'hex' } },
  },
  worker: {
    format: 'es',
    // The speech runtime is large and comes when it is used, so it stands apart from what is kept offline.
    rolldownOptions: { output: { assetFileNames: 'onnx/[name]-[hash][extname]' } },
  },
  // The runtime's own copy of its code would never be used: the speech worker says where to find it.
  resolve: { conditions: [...defaultClientConditions, 'onnxruntime-web-use-extern-wasm'] },
  // Found late, they would reload a page in the middle of its work.
  optimizeDeps: { include: Object.keys(packages.dependencies).filter(name => name !== 'pretendard') },
  test: {
    // A busy machine may take its time.
    testTimeout: 240_000,
    // Two projects run side by side, and each of their workers has a browser with several processes.
    maxWorkers: '50%',
    // Vitest reads this limit only here, not inside a project.
    browser: { connectTimeout: 180_000 },
    expect: { poll: { timeout: 180_000 } },
    projects: [
      {
        extends: true,
        plugins: [tinyModelsPlugin()],
        test: {
          name: 'pages',
          include: ['{src,simulator}/**/*.test.ts', inFrame('test')],
          exclude: recordings,
          ...pages(),
        },
      },
      {
        extends: true,
        test: {
          name: 'app',
          include: ['tests/**/*.test.ts', 'simulator/**/*.test.mjs'],
          exclude: [...recordings, inFrame('test')],
          ...studio,
        },
      },
      {
        extends: true,
        test: { name: 'page recordings', include: ['src/**/*.recording.test.ts'], ...pages(), ...alone(2) },
      },
      {
        extends: true,
        test: { name: 'app recordings', include: ['tests/**/*.recording.test.ts'], ...studio, ...alone(3) },
      },
      {
        extends: true,
        test: {
          name: 'app bench',
          include: ['tests/**/*.bench.ts'],
          exclude: [inFrame('bench')],
          ...studio,
          ...alone(5),
        },
      },
      {
        extends: true,
        test: { name: 'bench', include: ['src/**/*.bench.ts', inFrame('bench')], ...pages(), ...alone(4) },
      },
    ],
  },
});
