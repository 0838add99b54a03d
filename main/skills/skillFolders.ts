import { existsSync, readdirSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';
import { toSlashes } from '../../common/paths';
import { app } from '../../platform/desktop';
import { getAppDir } from '../folders';

export interface SkillFolders {
  /** Those that ship with the program. */
  builtin: string;
  /** The user's own, for all projects. */
  userGlobal: string;
  /** Below the folder of a project. */
  projectRelative: string;
}

/** Where skills lie. They ship in the resources; some packages put those elsewhere. */
export function getSkillDirectories(): SkillFolders {
  const resources = app.folder('resources');
  const candidates = [
    join(resources, 'skills'),
    join(dirname(process.execPath), 'resources', 'skills'),
    join(dirname(resources), 'skills'),
  ].map(normalize);
  return {
    builtin: candidates.find(holdsSkills) ?? candidates[0]!,
    userGlobal: join(getAppDir(), 'skills'),
    projectRelative: 'skills',
  };
}

/** The location of the skills at any depth of a folder: packages may hold several. */
export function skillsBelow(folder: string): string {
  return `${toSlashes(folder)}/**/SKILL.md`;
}

function holdsSkills(folder: string): boolean {
  try {
    return readdirSync(folder).some((name) => existsSync(join(folder, name, 'SKILL.md')));
  } catch {
    return false;
  }
}
