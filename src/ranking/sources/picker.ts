/*
 * Lets the user choose an original for the active row and attaches what was chosen. The choices
 * are the originals and batches of other rooms, plus sources that rows of this project already
 * have. A prefix on the id tells the latter apart, so that loading knows which store to read and
 * attaching knows whether the file must still be written.
 */
import { type OriginalChoice, openOriginalPicker, storedOriginalChoices } from '../../dialogs/original-picker';
import { partOf } from '../../shared/html';
import { whileLocked } from '../core/lock';
import { stop } from '../core/stage';
import { activeRow, fail, isOnProject, type Studio } from '../core/state';
import { rankingLoadSource } from '../store/ranking-store';
import { attach } from './attach';

/** Marks the id of a choice as that of a source which a row has already. */
const OWN_SOURCE = 'ranking-source:';

/** Asks where the original of the active rank comes from. */
export function pickOriginal(studio: Studio): void {
  // Row and project are noted before the picker opens, because another row may be active by the
  // time a choice is made.
  const { id: rowId, sourceName } = activeRow(studio);
  const projectId = studio.project.id;
  stop(studio);
  studio.picker = openOriginalPicker({
    parent: studio.host,
    currentName: sourceName,
    list: () => listChoices(studio),
    load: choice => loadChoice(studio, choice),
    async onSelect({ blob, title, ...options }) {
      // A choice that arrives after a switch to another project is dropped.
      if (!isOnProject(studio, projectId)) return;
      // The noted row comes last, so nothing among the picker's options can replace it.
      await whileLocked(studio, () => attach(studio, blob, title, { ...options, rowId }));
    },
    onFile: () => partOf(studio.host, '.rank-file').click(),
    onError: error => fail(studio, error),
  });
}

async function listChoices({ context, project }: Studio): Promise<OriginalChoice[]> {
  const [originals, batches] = await Promise.all([context.listOriginals(), context.listBatches()]);
  // A source that was chosen here keeps the key of its choice.
  const kept = new Set(storedOriginalChoices(originals, batches).map(({ key }) => key));
  // Only sources that the first list doesn't offer are added: a row on source "a" appears as
  // "ranking-source:a" unless some choice has the key "a".
  const attached = project.rows
    .filter(({ sourceId }) => sourceId && !kept.has(sourceId))
    .map(({ sourceId, sourceName, duration }) => ({ id: OWN_SOURCE + sourceId, title: sourceName, duration }));
  return storedOriginalChoices([...originals, ...attached], batches);
}

async function loadChoice({ context }: Studio, { id, kind, key, title }: OriginalChoice) {
  if (id.startsWith(OWN_SOURCE)) {
    const sourceId = id.slice(OWN_SOURCE.length);
    // The bare source id is the store's key again, and `isStored` spares writing the same file a
    // second time.
    return { blob: await rankingLoadSource(sourceId), title, key: sourceId, isStored: true };
  }
  const blob = await (kind === 'batch' ? context.loadBatchSource(id) : context.readOriginal(id));
  return { blob, title, key, isStored: false };
}
