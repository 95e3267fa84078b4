import 'prosemirror-gapcursor/style/gapcursor.css';
import 'prosemirror-view/style/prosemirror.css';
import { gapCursor } from 'prosemirror-gapcursor';
import type { Node } from 'prosemirror-model';
import { EditorState, Selection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { initProseMirrorDoc, redo, undo, ySyncPlugin, yUndoPlugin, yUndoPluginKey } from 'y-prosemirror';
import * as Y from 'yjs';
import { attachments } from './attachments';
import { keys } from './keys';
import { linesOf, type Paragraph, schema } from './schema';

interface ScriptDocumentOptions {
  /** The stored states, which are merged; one that can't be read makes the opening throw. */
  stored: readonly (Uint8Array | undefined)[];
  /** The title of a document that is new. */
  title: string;
  /** Stands on a blank page. */
  placeholder: string;
  /** The creator has changed the body or the title. */
  onEdit(): void;
  onAttachmentFailure(): void;
}

/** One script, editable in its element. */
interface ScriptDocument {
  readonly element: HTMLElement;
  title(): string;
  setTitle(title: string): void;
  lines(): string[];
  selectedText(): string;
  /** Appends paragraphs as one undo step, and brings them into sight. */
  append(paragraphs: readonly Paragraph[]): void;
  /** Puts the caret at the end of the body. */
  focusEnd(): void;
  undo(): void;
  redo(): void;
  /** Takes in what another window has stored, which is no edit, and answers the whole state. */
  merge(stored?: Uint8Array): Uint8Array;
  destroy(): void;
}

/** The origin of changes that come from the store. */
const STORED = Symbol('stored');

/** Pixels that the caret keeps clear of the window's edges, for header and toolbar above and the bottom bar below. */
const CLEAR = { top: 128, bottom: 104, left: 0, right: 0 };

const isBlank = ({ childCount, firstChild }: Node) =>
  childCount === 1 && firstChild?.isTextblock === true && !firstChild.childCount;

export function openScriptDocument(options: ScriptDocumentOptions): ScriptDocument {
  const doc = new Y.Doc();
  const page = doc.getMap<string>('page');
  const note = doc.getXmlFragment('note');
  for (const state of options.stored) if (state) Y.applyUpdate(doc, state, STORED);
  if (!page.has('title')) {
    page.set('title', options.title);
    note.push([new Y.XmlElement('paragraph')]);
  }

  const { doc: body, mapping } = initProseMirrorDoc(note, schema);
  const plugins = [
    ySyncPlugin(note, { mapping }),
    yUndoPlugin(),
    ...keys(),
    gapCursor(),
    attachments(options.onAttachmentFailure),
  ];
  const view = new EditorView(null, {
    state: EditorState.create({ doc: body, plugins }),
    attributes: ({ doc }) => ({
      role: 'textbox',
      'aria-multiline': 'true',
      'aria-label': '대본 문서 편집기',
      ...(isBlank(doc) && { 'aria-placeholder': options.placeholder }),
    }),
    // The cells of a pasted row would run into one word.
    transformPastedHTML: markup => markup.replace(/<\/t[dh]>/gi, ' $&'),
    scrollMargin: CLEAR,
    scrollThreshold: CLEAR,
  });
  doc.on('update', (_, origin) => origin !== STORED && options.onEdit());
  const endUndoStep = () => yUndoPluginKey.getState(view.state)?.undoManager.stopCapturing();

  return {
    element: view.dom,
    title: () => String(page.get('title') ?? ''),
    // The title is set whole: two windows that edit one shared text would shuffle their letters together.
    setTitle: title => void page.set('title', title),
    lines: () => linesOf(view.state.doc),
    selectedText() {
      const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
      // The editor may not have read the browser's selection yet.
      if (!anchorNode || !focusNode || !view.dom.contains(anchorNode)) return '';
      const anchor = view.posAtDOM(anchorNode, anchorOffset ?? 0);
      const isBelow = view.dom.compareDocumentPosition(focusNode) & globalThis.Node.DOCUMENT_POSITION_FOLLOWING;
      const outside = isBelow ? view.state.doc.content.size : 0;
      const head = view.dom.contains(focusNode) ? view.posAtDOM(focusNode, focusOffset ?? 0) : outside;
      return view.state.doc.textBetween(Math.min(anchor, head), Math.max(anchor, head), '\n');
    },
    append(paragraphs) {
      const blocks = paragraphs.map(([type, text]) =>
        schema.node(type === 'h2' ? 'heading' : 'paragraph', null, text ? schema.text(text) : undefined),
      );
      endUndoStep();
      view.dispatch(view.state.tr.insert(view.state.doc.content.size, blocks));
      endUndoStep();
      view.dom.lastElementChild?.scrollIntoView({ block: 'nearest' });
    },
    focusEnd() {
      view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
      view.focus();
    },
    undo: () => void undo(view.state),
    redo: () => void redo(view.state),
    merge(stored) {
      if (stored) Y.applyUpdate(doc, stored, STORED);
      return Y.encodeStateAsUpdate(doc);
    },
    destroy() {
      view.destroy();
      view.dom.remove();
      doc.destroy();
    },
  };
}
