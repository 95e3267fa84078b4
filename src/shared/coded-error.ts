/** A failure with the finished sentence for the user, and a code for what the program makes of it. */
export class CodedError extends Error {
  readonly code: string | undefined;
  constructor(message: string, code: string | undefined) {
    super(message);
    this.code = code;
  }
}

/** The code that an error brings along, also one from the phone's native side. */
export function codeOf(error: unknown): unknown {
  return error instanceof Error && 'code' in error ? error.code : undefined;
}
