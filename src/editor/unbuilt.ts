import type { CoreCalls } from './state';

const nothing = () => undefined;

/** Calls whose modules don't exist yet. `assemble` lays those that do over them; when all do, this file goes. */
export const unbuilt = {
  renderBlurBoxes: nothing,
  renderTrimBlurTool: nothing,
  addBlurBoxForRange: nothing,
} satisfies Partial<CoreCalls>;
