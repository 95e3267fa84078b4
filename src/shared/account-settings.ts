// The settings of the build that concern the account. One that is missing or unsafe is undefined, and refuses.

const given = (setting: unknown) => (typeof setting === 'string' && setting !== '' ? setting : undefined);

/** The address, if tokens may be sent there and code taken from there: https, or http on this machine. */
function trustedAddress(setting: unknown): URL | undefined {
  try {
    const url = new URL(String(setting));
    return url.protocol === 'https:' || (url.protocol === 'http:' && url.hostname === 'localhost') ? url : undefined;
  } catch {
    return undefined;
  }
}

/** The one origin to which tokens go. It is never the server whose address a creator can enter. */
export const ACCOUNT_ORIGIN = trustedAddress(import.meta.env.VITE_ACCOUNT_ORIGIN)?.origin;
export const ACCOUNT_PATH = '/api/kovimbra/account/';
export const ORACLE_UPLOAD_PATH = '/api/kovimbra/studio/';

export const tokenPrefixes = {
  access: given(import.meta.env.VITE_ACCESS_TOKEN_PREFIX),
  refresh: given(import.meta.env.VITE_REFRESH_TOKEN_PREFIX),
};

export const signInProvider = {
  script: trustedAddress(import.meta.env.VITE_SIGN_IN_SCRIPT)?.href,
  projectNumber: given(import.meta.env.VITE_SIGN_IN_PROJECT_NUMBER),
  clientSuffix: given(import.meta.env.VITE_SIGN_IN_CLIENT_SUFFIX),
};

/** The deployment that writes upload texts. */
export const uploadCopyDeployment = {
  location: given(import.meta.env.VITE_UPLOAD_COPY_LOCATION),
  cluster: given(import.meta.env.VITE_UPLOAD_COPY_CLUSTER),
  namespace: given(import.meta.env.VITE_UPLOAD_COPY_NAMESPACE),
  instancePrefix: given(import.meta.env.VITE_UPLOAD_COPY_INSTANCE_PREFIX),
};

export const STORE_HOST = given(import.meta.env.VITE_STORE_HOST);
