import { signInProvider } from '../../shared/account-settings';
import { BridgeError } from './account-connection';

/** What the one-tap prompt tells of itself. */
interface PromptNotice {
  isNotDisplayed(): boolean;
  isSkippedMoment(): boolean;
  isDismissedMoment(): boolean;
  getDismissedReason(): string;
}

/** The provider's interface, as far as the studio uses it. */
export interface Identity {
  initialize(options: { client_id: string; nonce: string; callback(reply: { credential?: unknown }): void }): void;
  renderButton(container: HTMLElement, options: Record<string, unknown>): void;
  prompt(listener: (notice: PromptNotice) => void): void;
  cancel(): void;
  disableAutoSelect(): void;
}

export interface Provider {
  accounts?: { id?: Identity };
}

export const getGoogle = () => (globalThis as { google?: Provider }).google;

let loading: Promise<void> | undefined;

/** Loads the provider's script once. After a failure the next call tries again. */
export async function loadGoogleIdentity(): Promise<void> {
  if (getGoogle()?.accounts?.id) return;
  const { script: src } = signInProvider;
  if (!src) throw new BridgeError('GOOGLE_CONFIG');
  loading ??= new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement('script'), { src, async: true, defer: true });
    script.onload = () => resolve();
    script.onerror = () => {
      script.remove();
      loading = undefined;
      reject(new BridgeError('NETWORK'));
    };
    document.head.append(script);
  });
  return loading;
}

const manners = {
  cancel_on_tap_outside: false,
  use_fedcm_for_button: true,
  button_auto_select: false,
  auto_select: false,
};

const buttonLook = {
  type: 'standard',
  theme: 'outline',
  size: 'large',
  text: 'continue_with',
  shape: 'pill',
  width: 300,
  locale: 'ko',
};

/**
 * Lets the creator choose an account, by the button in a container or else by the one-tap prompt, and answers the
 * provider's ID token. Only the first counts: a challenge can be spent once.
 */
export function askForCredential(
  identity: Identity,
  { clientId, nonce, container }: { clientId: string; nonce: string; container?: HTMLElement },
): Promise<string> {
  return new Promise((resolve, reject) => {
    const callback = ({ credential }: { credential?: unknown } = {}) =>
      typeof credential === 'string' && credential ? resolve(credential) : reject(new BridgeError('RESPONSE'));
    const onNotice = (notice: PromptNotice) => {
      if (notice.isNotDisplayed() || notice.isSkippedMoment()) reject(new BridgeError('GOOGLE_CONFIG'));
      else if (notice.isDismissedMoment() && notice.getDismissedReason() !== 'credential_returned') {
        reject(new BridgeError('CANCELLED'));
      }
    };
    try {
      identity.initialize({ client_id: clientId, nonce, callback, ...manners });
      if (container) identity.renderButton(container, buttonLook);
      else identity.prompt(onNotice);
    } catch {
      reject(new BridgeError('GOOGLE_CONFIG'));
    }
  });
}
