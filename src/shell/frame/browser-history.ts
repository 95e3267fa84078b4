import type { Route } from '../../model/navigation';

/**
 * Where the browser's own history stands. Every entry of it carries its place, so that a change of the fragment can
 * be told: a new entry has none yet, and a lower depth was reached by going back.
 */
interface Place {
  depth: number;
  /** The route of the entry before. */
  behind?: Route;
}

let place: Place = { depth: 0 };

const readPlace = (): Place | undefined => history.state?.place;

export function startPlaces(): void {
  history.scrollRestoration = 'manual';
  place = readPlace() ?? place;
  history.replaceState({ place }, '');
}

/** The route to which the browser's own back button would lead. */
export const routeBehind = (): Route | undefined => place.behind;

/** Takes note of the entry that the browser has gone to from a route, and answers whether it went back. */
export function enterPlace(left: Route): boolean {
  const reached = readPlace();
  const wentBack = reached !== undefined && reached.depth < place.depth;
  place = reached ?? { depth: place.depth + 1, behind: left };
  if (!reached) history.replaceState({ place }, '');
  return wentBack;
}
