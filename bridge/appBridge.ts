import { MEMBERS, mapMembers } from './channels';
import type { BridgeTransport, Member } from './members';

type Members<Table> = {
  [Name in keyof Table]: Table[Name] extends Member<string, infer Call> ? Call : Members<Table[Name]>;
};

export type AppBridge = ReturnType<typeof createAppBridge>;

/** The one object through which a page reaches everything outside itself: a member for each channel. */
export function createAppBridge(page: BridgeTransport) {
  const members = mapMembers(MEMBERS, (member) => member.openFor(page)) as Members<typeof MEMBERS>;
  return {
    ...members,
    platform: page.platform,
    file: { ...members.file, getPathForFile: (file: File): string => page.getPathForFile(file) },
  };
}
