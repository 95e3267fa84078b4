import type { CaptionPreset } from '../../model/look';
import type { Project } from '../../model/project';
import { captionPreset, emphasisIn } from '../../model/templates';

/**
 * The heading after a change of template: one that the creator wrote stays, the old sample gives way to the new one.
 */
export function templateHeadline(value: string | undefined, previous: CaptionPreset, next: CaptionPreset): string {
  return !value || value === previous.headline ? next.headline : value;
}

/** A copy of the project with another template. */
export function projectWithTemplate<Short extends Project>(project: Short, preset: CaptionPreset): Short {
  return {
    ...project,
    style: preset.id,
    ratio: preset.layout ? '9:16' : project.ratio,
    captionEmphasisColor: emphasisIn(preset, project),
    headline: templateHeadline(project.headline, captionPreset(project.style), preset),
  };
}
