import { join } from 'node:path';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { getAppDir } from '../../folders';

/** With the program's data: agents write in the project's folder, and a project from elsewhere would bring its own. */
const sitesFile = () => join(getAppDir(), 'allowed-sites.json');

/** The sites on which the agents of a project may act in the user's name. */
export async function readAllowedSites(projectId: string): Promise<string[]> {
  return (await readAll()).get(projectId) ?? [];
}

/** The user has said yes to it, once for the project. */
export async function allowSite(projectId: string, site: string): Promise<void> {
  await change((all) => {
    const sites = all.get(projectId) ?? [];
    if (sites.includes(site)) return false;
    all.set(projectId, [...sites, site]);
    return true;
  });
}

/** For a project that goes away: under its id another one may come, from somebody else. */
export async function forgetAllowedSites(projectId: string): Promise<void> {
  await change((all) => all.delete(projectId));
}

async function change(work: (all: Map<string, string[]>) => boolean): Promise<void> {
  await withKeyedLock(sitesFile(), async () => {
    const all = await readAll();
    if (work(all)) await writeJsonAtomic(sitesFile(), { projects: Object.fromEntries(all) });
  });
}

async function readAll(): Promise<Map<string, string[]>> {
  const stored = tryParseJson((await readTextIfThere(sitesFile())) ?? '');
  const projects = isPlainObject(stored) && isPlainObject(stored.projects) ? stored.projects : {};
  return new Map(
    Object.entries(projects).map(([id, sites]) => [
      id,
      Array.isArray(sites) ? sites.filter((site) => typeof site === 'string') : [],
    ]),
  );
}
