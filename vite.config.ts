import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';
import { offlinePlugin } from './scripts/offline-plugin.ts';
import { phonePlugin } from './simulator/phone/vite-plugin.ts';

/** Browser sign-in exists only on a few local addresses; this is the first of them. */
const STUDIO_PORT = 5173;

const browser = () => ({
  enabled: true,
  headless: true,
  screenshotFailures: false,
  provider: playwright({
    launchOptions: { executablePath: findChromium(), args: ['--autoplay-policy=no-user-gesture-required'] },
  }),
  instances: [{ browser: 'chromium' as const }],
});

export default defineConfig(({ mode }) => ({
  base: './',
  appType: 'mpa',
  plugins: [mode === 'phone' ? phonePlugin() : offlinePlugin()],
  server: { port: STUDIO_PORT },
  preview: { port: STUDIO_PORT },
  build: { target: 'es2023' },
  test: {
    // A busy machine may take its time.
    expect: { poll: { timeout: 10_000 } },
    projects: [
      { extends: true, test: { name: 'pages', include: ['{src,simulator}/**/*.test.ts'], browser: browser() } },
      { extends: true, test: { name: 'bench', include: ['src/**/*.bench.ts'], browser: browser() } },
      {
        extends: true,
        test: {
          name: 'app',
          include: ['tests/**/*.test.ts', 'simulator/**/*.test.mjs'],
          globalSetup: 'tests/setup.ts',
          testTimeout: 30_000,
        },
      },
    ],
  },
}));
