/** What models do to their replies. */
export type ReplyFault = 'cut off' | 'in prose' | 'wrong ids' | 'wrong language' | 'too long' | 'twice';

const faults: Readonly<Record<ReplyFault, (reply: string) => string>> = {
  'cut off': reply => reply.slice(0, Math.ceil(0.6 * reply.length)),
  'in prose': reply =>
    `<think>어떤 답이 좋을까?</think>\n물론이죠! 요청하신 결과입니다.\n\n${reply}\n\n도움이 되었길 바랍니다.`,
  'wrong ids': reply => changed(reply, value => (typeof value === 'number' ? value + 900 : value)),
  'wrong language': reply => changed(reply, value => (typeof value === 'string' ? 'Это совсем другой язык' : value)),
  'too long': reply => changed(reply, value => (typeof value === 'string' ? `${value} `.repeat(200) : value)),
  twice: reply => `${reply}\n${reply}`,
};

/** The JSON reply as a model spoils it. A late one is a matter of the plugin or the server. */
export function spoil(reply: string, fault: ReplyFault): string {
  return faults[fault](reply);
}

function changed(reply: string, change: (value: unknown) => unknown): string {
  return JSON.stringify(JSON.parse(reply), (_, value) => change(value));
}
