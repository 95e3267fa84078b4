/*
 * Turns typed marks and key presses into edits of the document. The plugins are asked in order:
 * input rules, then the document's own keys, then the base keymap. A command that answers false,
 * such as Enter outside a list or Backspace with no input rule to take back, therefore falls
 * through to the usual behaviour.
 */
import { baseKeymap, toggleMark } from 'prosemirror-commands';
import { inputRules, textblockTypeInputRule, undoInputRule, wrappingInputRule } from 'prosemirror-inputrules';
import { keymap } from 'prosemirror-keymap';
import { liftListItem, sinkListItem, splitListItem } from 'prosemirror-schema-list';
import type { Command, Plugin } from 'prosemirror-state';
import { redoCommand, undoCommand } from 'y-prosemirror';
import { schema } from './schema';

const { nodes, marks } = schema;

const breakLine: Command = (state, dispatch) => {
  // ProseMirror calls a command without `dispatch` just to ask whether it applies, so nothing may
  // change then.
  dispatch?.(state.tr.replaceSelectionWith(nodes.hard_break.create()).scrollIntoView());
  return true;
};

/** The keys of the document, and the marks that turn a line into a sub-heading or a list as they are typed. */
export const keys = (): Plugin[] => [
  inputRules({
    rules: [
      textblockTypeInputRule(/^##\s$/, nodes.heading),
      wrappingInputRule(/^-\s$/, nodes.bullet_list),
      wrappingInputRule(/^1\.\s$/, nodes.ordered_list),
    ],
  }),
  keymap({
    'Mod-z': undoCommand,
    'Mod-y': redoCommand,
    'Shift-Mod-z': redoCommand,
    'Mod-b': toggleMark(marks.strong),
    'Mod-i': toggleMark(marks.em),
    Backspace: undoInputRule,
    Enter: splitListItem(nodes.list_item),
    'Shift-Enter': breakLine,
    Tab: sinkListItem(nodes.list_item),
    'Shift-Tab': liftListItem(nodes.list_item),
  }),
  keymap(baseKeymap),
];
