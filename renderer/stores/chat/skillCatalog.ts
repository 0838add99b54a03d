import type { SkillDoc } from '../../../common/skills';

let known: Promise<SkillDoc[]> | undefined;

/**
 * The skills that there are, the built-in ones first; none when they cannot be read. Asked once, and anew after a
 * failure or for a `fresh` list: the user may have installed some since.
 */
export function loadSkillCatalog({ fresh = false } = {}): Promise<SkillDoc[]> {
  if (fresh) known = undefined;
  known ??= readSkills().catch((error) => {
    console.error('[useChatSessionStore] loadSkillCatalog failed:', error);
    known = undefined;
    return [];
  });
  return known;
}

async function readSkills(): Promise<SkillDoc[]> {
  const answer = await appBridge.capabilities.list();
  if (!answer.success) throw new Error(answer.error);
  const { builtin, user } = answer.data.skillDocs;
  return [...builtin, ...user];
}
