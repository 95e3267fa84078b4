import type { AppIntakePlugin, SharedContent } from '../../src/bridge/plugins';
import type { Inside, Native } from './plugin';

/** What other apps share into this one: kept until the page takes it, and handed out once. */
export function intake(inside: Inside): Native<AppIntakePlugin> & { receive(content: SharedContent): void } {
  let pending: SharedContent = {};
  return {
    receive(content) {
      pending = content;
      inside.emit('AppIntake', 'received', {});
    },
    async consume() {
      const content = pending;
      pending = {};
      return content;
    },
    async readClipboard() {
      return { text: inside.clipboard };
    },
    async openYouTube() {},
  };
}
