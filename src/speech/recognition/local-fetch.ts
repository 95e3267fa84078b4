// Keeps every request of the speech worker inside the app: what creators say never leaves their device. The worker
// imports this module first, because the speech runtime takes hold of the request function when it loads.

const send = globalThis.fetch.bind(globalThis);

export async function localModelFetch(resource: RequestInfo | URL, init: RequestInit = {}): Promise<Response> {
  const request = resource instanceof Request ? resource : undefined;
  const address = new URL(request?.url ?? String(resource), location.href);
  if (address.origin !== location.origin) throw new Error('설치된 AI 모델만 사용합니다.');
  const method = (init.method ?? request?.method ?? 'GET').toUpperCase();
  if (!['GET', 'HEAD'].includes(method) || init.body) throw new Error('AI 분석 자료는 외부로 보내지 않습니다.');
  return send(resource, { ...init, credentials: 'omit' });
}

globalThis.fetch = localModelFetch;
