/** The words in names that cameras, recorders and messengers give, such as "VID_20261226_193012". */
const DEVICE_WORDS = [
  'vid|video|img|pxl|mvi|mov|movie|dsc[fn]?|gopr|g[hx]|dji|clip|trim',
  'screen|recording|screenrecorder|rpreplay_final|kakaotalk|wa',
].join('|');
const deviceName = new RegExp(`^(?=.*\\d)(?:\\P{L}|(?<!\\p{L})(?:${DEVICE_WORDS})(?!\\p{L}))+$`, 'iu');
const endsInUuid = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i;

/** Whether only a device has named a file, given without its extension. Such a name tells viewers nothing. */
export const isDeviceName = (name: string): boolean => deviceName.test(name) || endsInUuid.test(name);

/**
 * What a short may say of its video: the title, or nothing where that is only a device's name for the file. A creator may
 * have typed a date, but writes it with marks between the numbers.
 */
export const tellingTitle = (title = ''): string => (isDeviceName(title) && /\p{L}|\d{6}/u.test(title) ? '' : title);
