import { isNative } from '../../bridge/plugins';
import type { Translate } from '../../model/translation';

/** The translator of this device: the phone's own model, or the studio server from a browser. Loaded on first use. */
export const translateHere: Translate = async (cues, options) => {
  const translate = isNative()
    ? (await import('../../planning/ondevice/ondevice-translate')).translateWithOnDevice
    : (await import('../../planning/server/studio-client')).translateWithServer;
  return translate(cues, options);
};
