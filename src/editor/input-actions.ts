import { blurFields } from './blur/blur-tool';
import type { EditorField, EditorState } from './core/state';
import { quickEditFields, quickRangeFields } from './export/quick-edit';
import { copyInputs } from './headlines/copy-panel';
import { captionInputs, lineField } from './panels/caption-panel';
import { titleField } from './panels/frame-panels';
import { customLabelField, segmentLabelBoxField } from './panels/segment-label-box';
import { boxColorField, textInputs } from './panels/text-panel';
import { musicFile, musicVolume } from './sound/music-picker';
import { fitBox } from './stage/stage-scale';
import { stageInputs } from './stage/stage-tools';

/** The fields that act while they are typed in, slid or ticked. The panel isn't painted then. */
const inputRows: readonly EditorField<HTMLInputElement>[] = [
  ...textInputs,
  ...captionInputs,
  ...copyInputs,
  customLabelField,
  titleField,
  musicVolume,
  ...stageInputs,
  ...quickEditFields,
];

/** The fields that act once they are left, a file is chosen, or a box is ticked. */
const changeRows: readonly EditorField<HTMLInputElement>[] = [
  segmentLabelBoxField,
  musicFile,
  ...blurFields,
  boxColorField,
  lineField,
  fitBox,
  ...quickRangeFields,
];

export function handleInput(editor: EditorState, event: Event): void {
  rowOf(inputRows, event)?.run(editor, event.target as HTMLInputElement);
}

export async function handleChange(editor: EditorState, event: Event): Promise<void> {
  await rowOf(changeRows, event)?.run(editor, event.target as HTMLInputElement);
}

function rowOf<Row extends EditorField<HTMLInputElement>>(rows: readonly Row[], { target }: Event): Row | undefined {
  return target instanceof Element ? rows.find(({ field }) => target.matches(field)) : undefined;
}
