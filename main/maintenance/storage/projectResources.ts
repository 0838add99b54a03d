/**
 * What belongs to a project in the agents' tables: rows under its id, and under its id, one of `signs` and more.
 * The values that the condition takes come from `projectArgs`. Unlike LIKE it tells "a" from "A" and uses an index.
 */
export function projectMatch(column: string, signs = '-_'): string {
  const ranges = [...signs].map(() => `(${column} >= ? AND ${column} < ?)`);
  return `(${[`${column} = ?`, ...ranges].join(' OR ')})`;
}

export function projectArgs(projectId: string, signs = '-_'): string[] {
  // All that begins with "id-" sorts before "id.", as "." is the sign after "-".
  const next = (sign: string) => String.fromCharCode(sign.charCodeAt(0) + 1);
  return [projectId, ...[...signs].flatMap((sign) => [projectId + sign, projectId + next(sign)])];
}

/** `projectMatch` of the column that most tables have. */
export const PROJECT_RESOURCE_MATCH = projectMatch('resourceId');

/** Every id whose `projectMatch` finds the resource: all that stands before a "-" or "_", and the whole. */
export function possibleProjectsOf(resourceId: string): string[] {
  return [...resourceId.matchAll(/[-_]|$/g)].map(({ index }) => resourceId.slice(0, index));
}

export function uuidAtStartOf(id: string): string | undefined {
  return /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/i.exec(id)?.[0];
}

/** The project that a resource was made for: the UUID it begins with, else what stands before its first "_". */
export function projectIdFromResourceId(resourceId: string): string {
  return uuidAtStartOf(resourceId) ?? resourceId.split('_', 1)[0]!;
}
