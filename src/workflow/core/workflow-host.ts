import type { Project } from '../../model/project';
import type { RoomHost } from '../../shared/room';

/** What the workflow is given. */
export interface WorkflowHost extends RoomHost {
  /**
   * Lets the creator pick a video, and keeps it as a new project with this template, as `complete` makes it. It says
   * itself what went wrong, and answers nothing then, as it does when the creator picks none.
   */
  importPickedFile(style: string, complete: (project: Project) => Project): Promise<Project | undefined>;
}
