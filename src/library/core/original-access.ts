/*
 * Gives other code access to the kept source videos through three functions that look the projects
 * up anew on each call.
 */
import { withoutStamp } from '../../model/export-media';
import type { Project } from '../../model/project';
import type { OriginalSourceAccess } from '../../model/sources';
import type { RoomHost } from '../../shared/room';

/** The projects whose source video the app keeps, the one that was saved last first. */
export const keptOriginals = (host: RoomHost): Project[] => host.projects().filter(({ kind }) => kind === 'file');

export function originalSourceAccess(host: RoomHost): OriginalSourceAccess {
  // Searches the file projects only, so the id of a link project finds nothing.
  const original = (id: string) => keptOriginals(host).find(project => project.id === id);
  return {
    listOriginals: async () => keptOriginals(host).map(({ id, title }) => ({ id, title: withoutStamp(title) })),
    // An unknown id resolves to undefined, and no video is read.
    readOriginal: async id => original(id) && host.readVideo(id),
    getSourceYoutubeId: id => original(id)?.sourceYoutubeId,
  };
}
