import { linkIdOf, TOOL_OPENERS, TOOL_ROUTES } from '../../common/toolWindows';

/**
 * What this version does not have yet. An entry that leads here is there but disabled, and says so. The list
 * only gets shorter: whoever builds a room takes it out, and the compiler then asks the shell to mount it.
 */
const CLOSED_ROOMS = [] as const;
export type ClosedRoom = (typeof CLOSED_ROOMS)[number];

export function isRoomClosed(room: string): boolean {
  // The market of tools opens with the first tool it can offer.
  if (room === 'tools-marketplace') return TOOL_OPENERS.every(({ route }) => isRoomClosed(route));
  const name = TOOL_ROUTES.find((route) => linkIdOf(route) === room) ?? room;
  return (CLOSED_ROOMS as readonly string[]).includes(name);
}
