import type { Plugin } from 'vite';

/** Puts the app's page into the simulated phone: the phone's script runs before the app's. */
export function phonePlugin(): Plugin {
  return {
    name: 'simulated-phone',
    apply: 'serve',
    transformIndexHtml: {
      order: 'pre',
      handler: (_page, { path }) =>
        path === '/index.html'
          ? [{ tag: 'script', attrs: { type: 'module', src: '/simulator/phone/inside.ts' }, injectTo: 'head-prepend' }]
          : [],
    },
  };
}
