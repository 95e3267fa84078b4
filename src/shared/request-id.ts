/** True for what identifies a request to the phone or a server: 16 to 64 letters, digits or hyphens, such as a UUID. */
export function isRequestId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9-]{16,64}$/.test(value);
}
