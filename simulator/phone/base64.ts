export function base64Of(buffer: ArrayBufferLike): string {
  const bytes = new Uint8Array(buffer);
  let text = '';
  // More arguments than this overflow the call stack.
  for (let at = 0; at < bytes.length; at += 0x8000) {
    text += Reflect.apply(String.fromCharCode, undefined, bytes.subarray(at, at + 0x8000));
  }
  return btoa(text);
}
