import type { CapabilityLook, MarketplaceSkill, SkillDoc, SkillPackageType } from '../../../common/skills';
import { getAnonSupabaseClient } from '../../account';
import { hostedFailure } from '../../remote';

/** A row of the hosted registry. Every column but the id may be empty. */
export interface RegistryRow {
  skill_id: string;
  name: string | null;
  icon: string | null;
  description: string | null;
  color: string | null;
  version: string | null;
  author: string | null;
  category: string | null;
  min_app_version: string | null;
  published: boolean;
  updated_at: string | null;
  zip_url: string | null;
  package_type: string | null;
  child_skill_count: unknown;
}

const TABLE = 'skill_registry';

/** All that are published, the latest change first. Needs no account. */
export async function readPublishedSkills(): Promise<RegistryRow[]> {
  const { data, error } = await getAnonSupabaseClient().readAll<RegistryRow>(TABLE, {
    where: [['published', 'eq', true]],
    order: ['updated_at.desc', 'skill_id'],
  });
  if (error) throw hostedFailure(error);
  return data ?? [];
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
    version: row.version,
    author: row.author,
    category: row.category,
    minAppVersion: row.min_app_version,
    published: row.published,
    updated_at: row.updated_at,
    zip_url: row.zip_url,
    package_type: packageTypeOf(row),
    child_skill_count: typeof row.child_skill_count === 'number' ? row.child_skill_count : 0,
  }));
}

export function packageTypeOf(row: RegistryRow | undefined): SkillPackageType {
  return row?.package_type === 'bundle' ? 'bundle' : 'single';
}

/** A bundle as one skill: it has no SKILL.md of its own. */
export function registrySkillToSkillDoc(row: RegistryRow): SkillDoc {
  return {
    ...lookOf(row),
    source: 'user',
    version: row.version ?? undefined,
    author: row.author ?? undefined,
    category: row.category ?? undefined,
    minAppVersion: row.min_app_version ?? undefined,
  };
}

function lookOf(row: RegistryRow): CapabilityLook & { description: string } {
  const name = row.name || row.skill_id;
  return {
    id: row.skill_id,
    name,
    icon: row.icon || '🔧',
    description: row.description ?? '',
    color: row.color || '#64748b',
    loadingText: `正在使用 ${name}...`,
  };
}
