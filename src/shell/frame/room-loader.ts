import type { Route } from '../../model/navigation';
import type { Neighbours, RoomServices } from '../../model/neighbours';
import type { Hook } from '../../shared/hooks';
import type { LazyRoom, Page, Room } from '../../shared/room';
import { addCarriedHook, addRows } from './dispatch';
import { addPage, render } from './routes';

/** What the shell knows of a room before its code is there. */
interface RoomEntry<Services = unknown> {
  /** Imports the room's `room.ts` and hands it its host. */
  load(): Promise<Room<Services>>;
  /** The routes of its pages. */
  routes?: readonly Route[];
  /** The hooks of its rows that the frame or other rooms carry. A press on one loads the room, then runs the row. */
  hooks?: readonly Hook[];
  /** The room is loaded right after the first paint, and its `start` is run. */
  atStart?: boolean;
}

export interface RoomDoor<Services = unknown> extends LazyRoom<Services> {
  readonly entry: RoomEntry<Services>;
}

const NOT_LOADED =
  '화면을 불러오지 못했어요. 인터넷 연결을 확인하고 다시 시도해주세요. 그래도 안 되면 앱을 닫았다가 다시 열어주세요.';

/** Makes the routes and the carried hooks of a room known. Its pages and rows join when it is first needed. */
export function addRoom<Services>(entry: RoomEntry<Services>): RoomDoor<Services> {
  let loading: Promise<Room<Services>> | undefined;
  const door: RoomDoor<Services> = { entry, open: () => (loading ??= load()) };

  async function load(): Promise<Room<Services>> {
    retryStyles();
    const room = await entry.load().catch(cause => {
      loading = undefined;
      throw new Error(NOT_LOADED, { cause });
    });
    door.room = room;
    addRows(room);
    for (const [route, page] of Object.entries(room.pages ?? {})) addPage(route as Route, page);
    // The shown page may have painted without this room.
    queueMicrotask(render);
    return room;
  }

  for (const route of entry.routes ?? []) addPage(route, async () => pageOf(await door.open(), route));
  for (const hook of entry.hooks ?? []) addCarriedHook(hook, door.open);
  return door;
}

/** The rooms that offer services, by their names. */
export type RoomTable = { [Name in keyof RoomServices]?: RoomDoor<RoomServices[Name]> };

/** The way from each room to the services of the others. */
export function createNeighbours(table: () => RoomTable): Neighbours {
  return {
    async load(name) {
      const room = await table()[name]?.open();
      if (!room?.services) throw new Error(`No room offers the services of "${name}".`);
      return room.services;
    },
    ifLoaded: name => table()[name]?.room?.services,
  };
}

/** The style sheets that could not be fetched. The bundler's loader asks for each only once. */
const failedStyles: HTMLLinkElement[] = [];

document.addEventListener(
  'error',
  ({ target }) => target instanceof HTMLLinkElement && target.rel === 'stylesheet' && failedStyles.push(target),
  true,
);

function retryStyles(): void {
  for (const link of failedStyles.splice(0)) link.replaceWith(link.cloneNode());
}

function pageOf({ pages }: Room, route: Route): Page {
  const page = pages?.[route];
  if (!page) throw new Error(`The room of "${route}" has no such page.`);
  return page;
}

/** Loads the rooms that have a start-up step and runs it. None waits for another, and the app goes on without one that fails. */
export function startRooms(doors: readonly RoomDoor[]): void {
  const start = async ({ open }: RoomDoor) => (await open()).start?.();
  for (const door of doors) if (door.entry.atStart) start(door).catch(console.warn);
}
