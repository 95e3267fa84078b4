import type { EditorCalls, EditorState } from './core/state';

/** What every module needs of the session: its listeners, its elements, its source. */
export function sessionCalls(editor: EditorState): Pick<EditorCalls, 'on' | 'find' | 'readSource' | 'startTextWork'> {
  return {
    on: (target, type, listener) =>
      target.addEventListener(type, listener as EventListener, { signal: editor.abort.signal }),
    // The next editor has the same dialog: late work of this one finds nothing there to paint.
    find: selector => (editor.abort.signal.aborted ? null : editor.dialog.querySelector(selector)),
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
  if (editor.subtitleTranslating) {
    editor.toast('진행 중인 문구 작업이 끝난 뒤 다시 눌러주세요.');
    return undefined;
  }
  editor.subtitleTranslating = true;
  let isUnderWay = true;
  return () => {
    if (isUnderWay) editor.subtitleTranslating = false;
    isUnderWay = false;
    editor.storeSoon();
  };
}
