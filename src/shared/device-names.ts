/** The words in names that cameras, recorders, editors and messengers give, such as "VID_20261226_193012". */
const DEVICE_WORDS = [
  'vid|video|img(?:_e)?|pxl|mvi|mov|movie|dsc[fn]?|gopr|g[hpx]|dji|clip|trim',
  'screen|recording|screenrecorder|rpreplay_final|kakaotalk|wa|lv|capcut|inshot',
].join('|');
const deviceName = new RegExp(`^(?=.*\\d)(?:\\P{L}|(?<!\\p{L})(?:${DEVICE_WORDS})(?!\\p{L}))+$`, 'iu');
/** Screen recorders write the day after what it is, and then "오후", "at" or the name of the recorded app. */
const screenRecording = /^(?:screen[ _]?recording|화면[ _]?(?:기록|녹화))[ _-]*(?:\d{8}|\d+-\d+-\d)/i;
const endsInUuid = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i;

/** Whether only a device has named a file, given without its extension. Such a name tells viewers nothing. */
export const isDeviceName = (name: string): boolean =>
  [deviceName, screenRecording, endsInUuid].some(pattern => pattern.test(name));

/** What the studio writes before the name of a video when it names a short of a range that was chosen by hand. */
const rangeLabel = /^직접 선택(?: \d+)? · /;

/**
 * What a short may say of its video: the title, or nothing where that is only a device's name for the file. A creator may
 * have typed a date, but writes it with marks between the numbers.
 */
export function tellingTitle(title = ''): string {
  const name = title.replace(rangeLabel, '');
  return isDeviceName(name) && /\p{L}|\d{6}/u.test(name) ? '' : name;
}
