import { blurFields } from './blur-tool';
import { captionInputs, lineField } from './caption-panel';
import { copyInputs } from './copy-panel';
import { titleField } from './frame-panels';
import { musicFile, musicVolume } from './music-picker';
import { quickEditFields } from './quick-edit';
import { customLabelField, segmentLabelBoxField } from './segment-label-box';
import { fitBox } from './stage-scale';
import { stageInputs } from './stage-tools';
import type { EditorField, EditorState } from './state';
import { boxColorField, textInputs } from './text-panel';

/** While something is typed, slid or ticked. The panel isn't painted then. */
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

/** Once a field is left, a file is chosen, or a box is ticked. */
const changeRows: readonly EditorField<HTMLInputElement>[] = [
  segmentLabelBoxField,
  musicFile,
  ...blurFields,
  boxColorField,
  lineField,
  fitBox,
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
