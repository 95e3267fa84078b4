/** The words in names that cameras, recorders, editors and messengers give, such as "VID_20261226_193012". */
const DEVICE_WORDS = [
  'vid|video|img(?:_e)?|pxl|mvi|mov|(?:line_)?movie|dsc[fn]?|gopr|g[hpx]|dji|clip|trim',
  'screen|recording|screenrecorder|rpreplay_final|kakaotalk|wa|lv|capcut|inshot|녹화',
  // Letters that are a camera's only beside its long numbers: "C0001", "P1010001", "DJI_0001_D", "PXL_20261226.TS".
  'c(?=\\d{4})|p(?=\\d{6})|(?<=\\d{4}[_.])[dlt]s?',
].join('|');
const deviceName = new RegExp(`^(?=.*\\d)(?:\\P{L}|(?<!\\p{L})(?:${DEVICE_WORDS})(?!\\p{L}))+$`, 'iu');
/**
 * Others write the day after what it is, and then "오후", "at" or the name of the recorded app. Some names only end in a
 * UUID.
 */
const datedOrUuid =
  /^(?:screen.?recording|화면.?(?:기록|녹화)|whatsapp video).?(?:\d{8}|\d+-\d+-\d)|[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i;

/** Whether only a device has named a file, given without its extension. Such a name tells viewers nothing. */
export const isDeviceName = (name: string): boolean => deviceName.test(name) || datedOrUuid.test(name);

/**
 * What a short may say of its video: the title, or nothing where that is only a device's name for the file. A creator may
 * have typed a date, but writes it with marks between the numbers.
 */
export function tellingTitle(title = ''): string {
  // The studio names a short of a range that was chosen by hand after its video.
  const name = title.replace(/^직접 선택(?: \d+)? · /, '');
  return isDeviceName(name) && /\p{L}|\d{6}/u.test(name) ? '' : name;
}
