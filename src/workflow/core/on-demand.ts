import type { WorkflowHost } from './workflow-host';

/**
 * Code that a page paints without until it is there. Asking for it fetches it, and the page is painted again when it
 * has come; after a failure the next render asks anew.
 */
export function onDemand<Code>(load: () => Promise<Code>): (host: WorkflowHost) => Code | undefined {
  let code: Code | undefined;
  let waiting: WorkflowHost | undefined;
  async function fetchCode(): Promise<void> {
    code = await load().catch(() => undefined);
    if (code) waiting?.render();
    waiting = undefined;
  }
  return host => {
    if (code) return code;
    if (!waiting) void fetchCode();
    waiting = host;
    return undefined;
  };
}
