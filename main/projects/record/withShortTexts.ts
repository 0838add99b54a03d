import type { ProjectRecord } from '../../../common/project';

const SHOWN_IN_A_LINE = ['topic', 'projectType', 'createdAt', 'updatedAt'] as const;
const LONGEST = 500;

/** The record as windows get it, in which a title without an end would freeze them. The file keeps it whole. */
export function withShortTexts<Project extends ProjectRecord>(project: Project): Project {
  const long = SHOWN_IN_A_LINE.filter((key) => project[key]?.length > LONGEST);
  if (long.length === 0) return project;
  return { ...project, ...Object.fromEntries(long.map((key) => [key, project[key].slice(0, LONGEST)])) };
}
