import { type Node, Schema } from 'prosemirror-model';
import { bulletList, listItem, orderedList } from 'prosemirror-schema-list';

/** Body text, or a sub-heading. */
export type ParagraphType = 'text' | 'h2';

export type Paragraph = readonly [type: ParagraphType, text: string];

/**
 * What a script can hold. It may only grow: the Yjs binding silently deletes a block or a marked text that the schema
 * doesn't know. It is also the filter for what is pasted, and knows no address, so that pasting fetches nothing.
 */
export const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: {
      group: 'block',
      content: 'inline*',
      // Storyboards are pasted from tables. Each row is a line, unless its cells bring paragraphs of their own.
      parseDOM: [{ tag: 'p, tr:not(:has(p))' }],
      toDOM: () => ['p', 0],
    },
    heading: {
      group: 'block',
      content: 'inline*',
      defining: true,
      parseDOM: [{ tag: 'h1, h2, h3, h4, h5, h6' }],
      toDOM: () => ['h2', 0],
    },
    bullet_list: { ...bulletList, group: 'block', content: 'list_item+' },
    ordered_list: { ...orderedList, group: 'block', content: 'list_item+' },
    list_item: { ...listItem, content: 'paragraph block*' },
    attachment: {
      group: 'block',
      atom: true,
      attrs: { blobId: { validate: 'string' }, name: { validate: 'string' } },
      parseDOM: [
        {
          tag: 'figure[data-blob-id]',
          getAttrs: ({ dataset }) => ({ blobId: dataset.blobId, name: dataset.name ?? '' }),
        },
      ],
      toDOM: ({ attrs }) => ['figure', { 'data-blob-id': attrs.blobId, 'data-name': attrs.name }],
    },
    text: { group: 'inline' },
    hard_break: {
      group: 'inline',
      inline: true,
      selectable: false,
      leafText: () => '\n',
      parseDOM: [{ tag: 'br' }],
      toDOM: () => ['br'],
    },
  },
  marks: {
    strong: {
      parseDOM: [
        { tag: 'strong' },
        // Some word processors wrap all that they copy in a `b` that isn't bold.
        { tag: 'b', getAttrs: ({ style }) => style.fontWeight !== 'normal' && null },
        { style: 'font-weight', getAttrs: weight => /^(bold(er)?|[6-9]00)$/.test(weight) && null },
      ],
      toDOM: () => ['strong', 0],
    },
    em: { parseDOM: [{ tag: 'em, i' }, { style: 'font-style=italic' }], toDOM: () => ['em', 0] },
  },
});

/** The text of every paragraph, sub-heading and list item, in the order of the page. */
export function linesOf(doc: Node): string[] {
  const lines: string[] = [];
  doc.descendants(node => {
    if (node.isTextblock) lines.push(node.textContent);
    return !node.isTextblock;
  });
  return lines;
}
