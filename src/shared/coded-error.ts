/**
 * A failure with the finished sentence for the user, and a code for what the program makes of it. A code in small letters
 * says that the sentence tells the creator what to do. For codes in capitals, like those of the phone and the servers, a
 * screen may have words of its own.
 */
export class CodedError extends Error {
  readonly code: string | undefined;
  constructor(message: string, code: string | undefined, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

/** The code that an error brings along, also one from the phone's native side. */
export function codeOf(error: unknown): unknown {
  return error instanceof Error && 'code' in error ? error.code : undefined;
}
