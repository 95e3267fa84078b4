const thinking = /<think>[\s\S]*?<\/think>|<\/?think>/g;
const fences = /^\s*```(?:json)?\s*|\s*```\s*$/gi;

/**
 * The JSON in a model's reply, also when it stands in prose, was cut off between two values or closes its brackets in
 * the wrong order. A text that breaks off is never taken for a whole one: then, as with anything else that can't be
 * read, this fails with a `SyntaxError`.
 */
export function parseRelaxedJsonObject(reply: string): unknown {
  const text = reply.replace(thinking, '').replace(fences, '').trim();
  const first = text.indexOf('{');
  const last = text.lastIndexOf('}');
  const body = first >= 0 && last > first ? text.slice(first, last + 1) : text;
  try {
    return JSON.parse(body);
  } catch {
    return JSON.parse(closeBrackets(body.replace(/[\r\n\t]+/g, ' ')));
  }
}

const closers: Readonly<Record<string, string>> = { '{': '}', '[': ']' };

/** The JSON text without commas before a closing bracket, and with the brackets that are missing. */
function closeBrackets(text: string): string {
  const open: string[] = [];
  let closed = '';
  for (const [token] of text.matchAll(/"(?:[^"\\]|\\.)*"?|,(?!\s*[}\]])|[^",]/g)) {
    const closer = closers[token];
    if (closer) open.push(closer);
    if (token === '}' || token === ']') {
      if (!open.includes(token)) continue;
      while (open.at(-1) !== token) closed += open.pop();
      open.pop();
    }
    closed += token;
  }
  return closed + open.reverse().join('');
}
