/**
 * The folder that an id names, and within a bundle that of the skill. Anything else could lead out of the skills, or to
 * a hidden folder, where no agent looks.
 */
export function splitSkillId(skillId: string): [folder: string, ofBundle?: string] {
  const [folder, ofBundle, ...more] = String(skillId).split('/');
  const isPlain = (name: string) => name.trim() !== '' && !/^\.|[\\\0]/.test(name);
  if (
    folder === undefined ||
    !isPlain(folder) ||
    more.length > 0 ||
    (ofBundle !== undefined && !isPlain(ofBundle))
  ) {
    throw new Error(`Invalid skill id: ${skillId}`);
  }
  return ofBundle === undefined ? [folder] : [folder, ofBundle];
}
