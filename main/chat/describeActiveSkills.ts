import { SKILLS_AND_PROJECT_FILES_SECTION } from '../../common/instructions';
import { resolveAvailableSkillId } from '../../common/skills';
import { listSkillDocs } from '../skills';
import { buildActiveSkillDocsSection } from './supervisor/promptSections';

/** What an agent is told about the skills that the user switched on; nothing when none of them is installed. */
export async function describeActiveSkills(skillIds: string[]): Promise<string | undefined> {
  if (skillIds.length === 0) return undefined;
  const { builtin, user } = await listSkillDocs();
  const docs = [...builtin, ...user];
  const installed = docs.map(({ id }) => id);
  const active = skillIds.map((id) => resolveAvailableSkillId(id, installed));
  const section = buildActiveSkillDocsSection(active, docs);
  return section && `${SKILLS_AND_PROJECT_FILES_SECTION}\n\n${section}`;
}
