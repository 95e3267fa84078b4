import type { CoreCalls, EditorState } from './state';

/** What every module needs of the session: its listeners, its elements, its source. */
export function sessionCalls(editor: EditorState): Pick<CoreCalls, 'on' | 'q' | 'readSource' | 'startTextWork'> {
  return {
    on: (target, type, listener) =>
      target.addEventListener(type, listener as EventListener, { signal: editor.abort.signal }),
    q: selector => editor.dialog.querySelector(selector),
    readSource: () => readSource(editor),
    startTextWork: () => startTextWork(editor),
  };
}

async function readSource({ context, source, abort }: EditorState): Promise<Blob> {
  if (context.blob) return context.blob;
  const reply = await fetch(source, { signal: abort.signal });
  if (!reply.ok) throw new Error('예시 영상을 읽지 못했어요. 다시 시도해주세요.');
  return reply.blob();
}

function startTextWork(editor: EditorState): (() => void) | undefined {
  if (editor.subtitleTranslating) return undefined;
  editor.subtitleTranslating = true;
  let isUnderWay = true;
  return () => {
    if (isUnderWay) editor.subtitleTranslating = false;
    isUnderWay = false;
  };
}
