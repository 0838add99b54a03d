import { normalizeProjectType } from '../../../common/project';
import { isCutaway, isGraphic } from '../../../common/storyboard';
import { resolveNewApiCredentials } from '../../settings';
import { listBroughtFiles } from '../assets/listUploadedMedia';
import { readPlannedShots } from '../readPlanShots';

/** Whether the people of a film speak to the camera: only with cloud storage can they be made to. */
export async function hasSpeaker(projectType: string | undefined): Promise<boolean> {
  if (normalizeProjectType(projectType?.trim().toLowerCase()) !== 'talking-head') return false;
  // The account that gives the gateway gives the storage, too.
  return (await resolveNewApiCredentials()).source !== 'local';
}

/**
 * Whether some shot of a storyboard is made from a prompt. Graphics, speakers and the user's own films need none. Where
 * nobody can read the shots there may be one.
 */
export async function needsPrompts(
  projectId: string,
  projectType: string | undefined,
  storyboard: string,
): Promise<boolean> {
  const shots = readPlannedShots(storyboard).flatMap((version) => [...version.shots]);
  if (shots.length === 0) return true;
  const isSpoken = await hasSpeaker(projectType);
  const open = shots.filter(([, type]) => !isGraphic(type) && !(isSpoken && !isCutaway(type)));
  if (open.length === 0) return false;
  const { media, ofAgents } = await listBroughtFiles(projectId);
  const films = [...media, ...ofAgents].filter(({ type }) => type === 'video');
  const names = films.flatMap(({ name, address }) => [name.normalize(), address]);
  const rows = storyboard.normalize().split('\n');
  const rowOf = (id: string) => rows.find((row) => row.split('|')[1]?.trim() === id.normalize()) ?? '';
  return open.some(([id]) => !names.some((name) => rowOf(id).includes(name)));
}
