import { createNeighbours, type RoomTable } from './room-loader';

/** The rooms that offer services. `shell/rooms` fills it, because their host is made of screens that ask for them. */
export const roomTable: RoomTable = {};

/** The way to the rooms' services, for the rooms and for the shell's own screens. */
export const neighbours = createNeighbours(() => roomTable);
