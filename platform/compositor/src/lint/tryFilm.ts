import { setTimeout as pause } from 'node:timers/promises';
import { filmable } from '../composition/Composition';
import { readPageFacts } from '../composition/readPageFacts';
import type { Workspace } from '../composition/Workspace';
import { chooseEngine } from '../engine/chooseEngine';
import type { NamedFiles } from '../files/NamedFiles';
import { messageOf } from '../Problem';
import { openForFilm } from '../render/captureFilm';
import { openFilmServer } from '../server/openFilmServer';
import { Site } from '../server/Site';
import { error, type Remark, warning } from './Finding';

/** Whoever asks for a judgement waits for it; a film has more time. */
const OPEN_LIMIT_MS = 25_000;
/** The studio gives the whole process 30 s, and would lose all that was found. */
const PROCESS_LIMIT_MS = 28_000;

/**
 * Opens the page as a render does. Only there it turns out which pictures a browser can read and whether the page
 * shows them, which file of a `srcset` it takes, and where scripts lead.
 */
export async function tryFilm(workspace: Workspace, files: NamedFiles, scratch: string): Promise<Remark[]> {
  const limit = Math.max(0, Math.min(OPEN_LIMIT_MS, PROCESS_LIMIT_MS - process.uptime() * 1000));
  // No advice: it is mostly the machine that is busy, and a good film would be made simpler.
  const late = `The page did not open within ${Math.round(limit / 1000)} s, so its pictures are not judged.`;
  return Promise.race([
    openPage(workspace, files, scratch),
    pause(limit, [warning('page-slow', 0, late)], { ref: false }),
  ]);
}

async function openPage(workspace: Workspace, files: NamedFiles, scratch: string): Promise<Remark[]> {
  // What is missing on this machine is no fault of the page.
  const engine = await chooseEngine(scratch).catch(() => undefined);
  if (!engine) return [];
  const page = await readPageFacts(workspace);
  const site = new Site({
    workspace,
    files,
    media: 'film',
    frameAncestors: "'self'",
    readPage: async () => page,
  });
  const server = await openFilmServer(site);
  try {
    const composition = filmable(page.composition);
    const opened = await openForFilm(() => engine.open(server, composition, { type: 'jpeg', quality: 80 }));
    await opened.close();
    return [];
  } catch (reason) {
    return [error('page-unusable', 0, `${messageOf(reason)}.`)];
  } finally {
    server.close();
  }
}
