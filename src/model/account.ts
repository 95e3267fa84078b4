import type { UploadCopyRequest } from './planning';

/** The signed-in person, as the account server names them. */
export interface AccountUser {
  id: string;
  name: string;
  email: string;
  emailVerified: boolean;
  /** The person's own channel on the video site, where the server knows it. */
  channelId?: string;
  channelHandle?: string;
  /** The handle counts where `channelHandle` is absent. */
  handle?: string;
}

/** What screens know of the sign-in. It never holds a token, and every start begins signed out. */
export interface AccountState {
  /** Signing in works here: on the phone, or on one of the browser's known origins. */
  supported: boolean;
  /** A sign-in, refresh or sign-out is running. */
  busy: boolean;
  user: AccountUser | null;
  /** The service that vouched for the account. */
  authProvider: string | null;
  /** The account server last confirmed the person at this time, in milliseconds since the epoch. */
  identityCheckedAt: number | null;
  /** The sentence that the account panel shows, or empty. */
  error: string;
}

/**
 * Has the server write an upload title and description for the signed-in account, as a queued job. Replies are
 * unchecked. Failures carry the code "AUTH_EXPIRED", "NETWORK", "RESPONSE" or "CANCELLED", or none when nobody answered.
 */
export interface UploadCopyBridge {
  /** Submits the job. A reply without `accepted` is the result itself. */
  uploadCopy(job: { input: UploadCopyRequest }): Promise<Record<string, unknown>>;
  /** Asks how far the job is. After a result or an error the job is forgotten. */
  uploadCopyStatus(job: { requestId: string }): Promise<Record<string, unknown>>;
  /** Ends the job, also on the server. An unknown job is no failure. */
  cancelUploadCopy(job: { requestId: string }): Promise<void>;
}
