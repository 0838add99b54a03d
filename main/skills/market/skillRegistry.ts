import { textOf } from '../../../common/json';
import type { CapabilityLook, MarketplaceSkill, SkillDoc, SkillPackageType } from '../../../common/skills';
import { getAnonSupabaseClient } from '../../account';
import { rowsOf } from '../../remote';

/** A row of the hosted registry. Every column but the id may be empty, or hold what is no text. */
export interface RegistryRow {
  skill_id: string;
  name: unknown;
  icon: unknown;
  description: unknown;
  color: unknown;
  version: unknown;
  author: unknown;
  category: unknown;
  min_app_version: unknown;
  published: boolean;
  updated_at: unknown;
  zip_url: unknown;
  package_type: unknown;
  child_skill_count: unknown;
}

const TABLE = 'skill_registry';

/** All that are published, the latest change first. Needs no account. */
export async function readPublishedSkills(): Promise<RegistryRow[]> {
  const answer = await getAnonSupabaseClient().readAll<RegistryRow>(TABLE, {
    where: [['published', 'eq', true]],
    order: ['updated_at.desc', 'skill_id'],
  });
  return rowsOf(answer).filter(({ skill_id: id }) => textOf(id));
}

/** Nothing where the registry does not know the skill, or does not answer. */
export async function findRegistryRow(skillId: string): Promise<RegistryRow | undefined> {
  const { data } = await getAnonSupabaseClient().readOne<RegistryRow>(TABLE, {
    where: [['skill_id', 'eq', skillId]],
  });
  return data ?? undefined;
}

export async function listMarketplaceSkills(): Promise<MarketplaceSkill[]> {
  return (await readPublishedSkills()).map((row) => ({
    ...lookOf(row),
    ...factsOf(row),
    published: row.published,
    updated_at: textOf(row.updated_at),
    zip_url: textOf(row.zip_url),
    package_type: packageTypeOf(row),
    child_skill_count: typeof row.child_skill_count === 'number' ? row.child_skill_count : 0,
  }));
}

export function packageTypeOf(row: RegistryRow | undefined): SkillPackageType {
  return row?.package_type === 'bundle' ? 'bundle' : 'single';
}

/** A bundle as one skill: it has no SKILL.md of its own. */
export function registrySkillToSkillDoc(row: RegistryRow): SkillDoc {
  return { ...lookOf(row), ...factsOf(row), source: 'user' };
}

function lookOf(row: RegistryRow): CapabilityLook & { description: string } {
  const name = textOf(row.name) ?? row.skill_id;
  return {
    id: row.skill_id,
    name,
    icon: textOf(row.icon) ?? '🔧',
    description: textOf(row.description) ?? '',
    color: textOf(row.color) ?? '#64748b',
    loadingText: `正在使用 ${name}...`,
  };
}

function factsOf(row: RegistryRow): Pick<SkillDoc, 'version' | 'author' | 'category' | 'minAppVersion'> {
  return {
    version: textOf(row.version),
    author: textOf(row.author),
    category: textOf(row.category),
    minAppVersion: textOf(row.min_app_version),
  };
}
