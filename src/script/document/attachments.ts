import type { Node } from 'prosemirror-model';
import { Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView, NodeView } from 'prosemirror-view';
import { html, setMarkup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { composed } from '../../shared/text';
import { readAttachment, storeAttachment } from './attachments-store';
import { schema } from './schema';

/** Takes pasted and dropped files into the document. One that can't be stored leaves no block, and `onFailure` hears of it. */
export function attachments(onFailure: () => void): Plugin {
  async function insert(view: EditorView, files: readonly File[]): Promise<void> {
    for (const file of files) {
      const blobId = await storeAttachment(file).catch(onFailure);
      if (!blobId || view.isDestroyed) return;
      const { tr } = view.state;
      tr.replaceSelectionWith(schema.nodes.attachment.create({ blobId, name: composed(file.name) }));
      // The block itself would be selected now, and the next letter or file would replace it.
      if (!(tr.selection instanceof TextSelection)) {
        const after = tr.selection.to;
        tr.insert(after, schema.nodes.paragraph.create()).setSelection(TextSelection.create(tr.doc, after + 1));
      }
      view.dispatch(tr.scrollIntoView());
    }
  }

  return new Plugin({
    props: {
      nodeViews: { attachment: attachmentView },
      handlePaste(view, { clipboardData: data }) {
        // A word processor adds a picture of the text that it copies.
        if (!data?.files.length || (data.getData('text/html') && data.getData('text/plain'))) return false;
        void insert(view, [...data.files]);
        return true;
      },
      handleDrop(view, { dataTransfer: data, clientX: left, clientY: top }) {
        if (!data?.files.length || view.dragging) return false;
        const { doc, tr } = view.state;
        const at = view.posAtCoords({ left, top })?.pos ?? doc.content.size;
        view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(at), doc.resolve(at))));
        void insert(view, [...data.files]);
        return true;
      },
    },
  });
}

/** A picture is shown. Any other file, and a picture that can't be drawn, is a row that saves it. */
function attachmentView({ attrs }: Node): NodeView {
  const { blobId, name } = attrs as { blobId: string; name: string };
  const dom = document.createElement('figure');
  const row = html`<button type="button" class="row" data-script-attachment="${blobId}" data-name="${name}">${icon('document')}<span>${name}</span>${icon('download')}</button>`;
  let address: string | undefined;
  let isDestroyed = false;

  async function showPicture(): Promise<void> {
    const blob = await readAttachment(blobId);
    if (isDestroyed || !blob?.type.startsWith('image/')) return;
    address = URL.createObjectURL(blob);
    const picture = Object.assign(new Image(), { src: address, alt: name });
    await picture.decode();
    dom.replaceChildren(picture);
  }

  setMarkup(dom, row);
  showPicture().catch(() => undefined);
  return {
    dom,
    ignoreMutation: () => true,
    destroy() {
      isDestroyed = true;
      if (address) URL.revokeObjectURL(address);
    },
  };
}
