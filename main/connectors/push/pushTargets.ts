import type { ConnectorPlatform, ConnectorSettings } from '../../../common/settings';
import type { ConnectorOutboundMessage } from '../ConnectorAdapter';
import type { ConnectorBinding } from '../ConnectorBindingStore';

export type ConnectorPushTarget = Required<
  Pick<ConnectorOutboundMessage, 'platform' | 'chatId' | 'receiveIdType'>
>;

export interface Audience {
  connectors: Pick<ConnectorSettings, 'allowlist'>;
  connectedPlatforms: readonly ConnectorPlatform[];
  bindings: readonly ConnectorBinding[];
}

/**
 * Whom a notice of a project concerns: everybody on the lists, and the chats that are bound to it. A person who has
 * switched its notices off in his private chat gets none of them; the others come to him as before. What belongs to no
 * project concerns the people alone.
 */
export function listPushTargets(audience: Audience, projectId?: string): ConnectorPushTarget[] {
  const bindings = audience.bindings.filter((binding) => binding.projectId === projectId);
  const silent = bindings.filter(({ pushEnabled }) => !pushEnabled).map(toTarget);
  return withoutTargets([...listPeople(audience), ...listChats({ ...audience, bindings })], silent);
}

/** Everybody whom some notice could reach. */
export function listAllPushTargets(audience: Audience): ConnectorPushTarget[] {
  return withoutTargets([...listPeople(audience), ...listChats(audience)], []);
}

/** Where a person reads what a bot cannot write to him: in the chat that he has bound last. */
export function findChatOf(
  { platform, chatId: personId }: ConnectorPushTarget,
  audience: Audience,
): ConnectorPushTarget | undefined {
  const own = audience.bindings.filter((one) => one.platform === platform && one.madeBy === personId);
  return listChats({ ...audience, bindings: own }).find(({ chatId }) => chatId !== personId);
}

/** Each once, but for those in `known`. */
export function withoutTargets(
  targets: readonly ConnectorPushTarget[],
  known: readonly ConnectorPushTarget[],
): ConnectorPushTarget[] {
  const seen = new Set(known.map(keyOf));
  return targets.filter((target) => {
    const isNew = !seen.has(keyOf(target));
    seen.add(keyOf(target));
    return isNew;
  });
}

/** What the id of a person is to a platform. On Telegram the chat with a person has the person's id. */
const PERSON_ID: Record<ConnectorPlatform, ConnectorPushTarget['receiveIdType']> = {
  feishu: 'open_id',
  telegram: 'chat_id',
};

export function toPerson(platform: ConnectorPlatform, id: string): ConnectorPushTarget {
  return { platform, chatId: id, receiveIdType: PERSON_ID[platform] };
}

function listPeople({
  connectors,
  connectedPlatforms,
}: Pick<Audience, 'connectors' | 'connectedPlatforms'>): ConnectorPushTarget[] {
  return connectedPlatforms.flatMap((platform) =>
    listAllowed(connectors, platform).map((id) => toPerson(platform, id)),
  );
}

/** The latest change first. Those who left the list have taken their chats along. */
function listChats({ connectors, connectedPlatforms, bindings }: Audience): ConnectorPushTarget[] {
  const people = new Set(listPeople({ connectors, connectedPlatforms }).map(keyOf));
  return bindings
    .filter(({ pushEnabled }) => pushEnabled)
    .filter(({ platform, madeBy }) => madeBy && people.has(keyOf(toPerson(platform, madeBy))))
    .map(toTarget);
}

function listAllowed({ allowlist }: Audience['connectors'], platform: ConnectorPlatform): string[] {
  return allowlist[platform].map((id) => id.trim()).filter(Boolean);
}

/** A private chat and its person are one. */
function toTarget({ platform, chatId, isPrivate, madeBy }: ConnectorBinding): ConnectorPushTarget {
  return isPrivate && madeBy ? toPerson(platform, madeBy) : { platform, chatId, receiveIdType: 'chat_id' };
}

function keyOf({ platform, chatId, receiveIdType }: ConnectorPushTarget): string {
  return `${platform}:${receiveIdType}:${chatId}`;
}
