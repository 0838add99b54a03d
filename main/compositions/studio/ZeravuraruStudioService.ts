import type { ChildProcess } from 'node:child_process';
import type { AspectRatio } from '../../../common/visualSpec';
import { createWindow, type Window } from '../../../platform/desktop';
import { WINDOW_BACKGROUND } from '../../shell';
import { readyWorkspaceFonts } from '../fonts';
import { copyCompositionTemplate } from '../workspace/compositionTemplate';
import { type Preview, startPreview } from './startPreview';

/** The exit code of a preview that was told to end. */
const STOPPED = 130;

export interface ZeravuraruStudioSession {
  /** Its key, which also names the episode. */
  projectId: string;
  port: number;
  process: ChildProcess;
  window?: Window;
}

/** A preview, from the moment it is asked for: two requests share one. */
interface Entry {
  opened: Promise<Preview>;
  cancel: AbortController;
  /** Once the preview answers. */
  session?: ZeravuraruStudioSession;
}

const entries = new Map<string, Entry>();

/** Names the preview of a project, or of one of its episodes. */
export function buildZeravuraruStudioSessionKey(projectId: string, episodeId?: string): string {
  return episodeId ? `${projectId}::${episodeId}` : projectId;
}

/** The live previews of compositions, one for each workspace. */
export const ZeravuraruStudioService = {
  /**
   * Shows the composition of a workspace live, in a window of its own. An open one comes to the front. The ratio is
   * the project's frame, for a workspace that has lost its page.
   */
  open(workspace: string, key: string, aspectRatio?: AspectRatio): Promise<ZeravuraruStudioSession> {
    return this.openInternal(workspace, key, { showWindow: true, aspectRatio });
  },

  async openInternal(
    workspace: string,
    key: string,
    { showWindow, aspectRatio = '16:9' }: { showWindow: boolean; aspectRatio?: AspectRatio },
  ): Promise<ZeravuraruStudioSession> {
    const entry = entries.get(key) ?? startEntry(workspace, key, aspectRatio);
    const preview = await entry.opened;
    const { port, process } = preview;
    entry.session ??= { projectId: key, port, process };
    if (showWindow) await showSession(entry, entry.session, preview);
    return entry.session;
  },

  async close(key: string): Promise<void> {
    const entry = entries.get(key);
    if (entry) await endEntry(entry, key);
  },

  async closeAll(): Promise<void> {
    await Promise.all([...entries.keys()].map((key) => this.close(key)));
  },

  getActiveSession(key: string): ZeravuraruStudioSession | undefined {
    return entries.get(key)?.session;
  },

  getAllSessions(): ZeravuraruStudioSession[] {
    return [...entries.values()].flatMap(({ session }) => session ?? []);
  },
};

/** Closes the preview of a project, or those of all its episodes. */
export async function closeProjectStudios(projectId: string): Promise<void> {
  const isOfProject = (key: string) => key === projectId || key.startsWith(`${projectId}::`);
  await Promise.all([...entries.keys()].filter(isOfProject).map((key) => ZeravuraruStudioService.close(key)));
}

function startEntry(workspace: string, key: string, aspectRatio: AspectRatio): Entry {
  const cancel = new AbortController();
  const entry: Entry = { opened: prepare(workspace, aspectRatio, cancel.signal), cancel };
  entries.set(key, entry);
  const end = () => endEntry(entry, key);
  entry.opened.then(async (preview) => {
    const code = await preview.ended;
    if (code && code !== STOPPED) console.warn(`Zeravuraru Studio for ${key} exited with code ${code}`);
    await end();
  }, end);
  return entry;
}

async function prepare(workspace: string, aspectRatio: AspectRatio, signal: AbortSignal): Promise<Preview> {
  await copyCompositionTemplate(workspace, { aspectRatio, keepExisting: true });
  await readyWorkspaceFonts(workspace, 'zeravuraru-studio');
  return startPreview(workspace, signal);
}

async function showSession(
  entry: Entry,
  session: ZeravuraruStudioSession,
  { address, cookie }: Preview,
): Promise<void> {
  if (session.window) return session.window.focus();
  const key = session.projectId;
  const title = `Zeravuraru Studio — ${key}`;
  session.window = createWindow({ width: 1400, height: 900, title, backgroundColor: WINDOW_BACKGROUND });
  session.window.on('closed', () => void endEntry(entry, key));
  try {
    await session.window.loadAddress(address, cookie);
  } catch (error) {
    await endEntry(entry, key);
    throw error;
  }
}

/** Ends what is left of a preview: its start, its server, its window. The next request begins a new one. */
async function endEntry(entry: Entry, key: string): Promise<void> {
  if (entries.get(key) === entry) entries.delete(key);
  entry.cancel.abort(new Error('The preview was closed'));
  const preview = await entry.opened.catch(() => undefined);
  await preview?.stop();
  await entry.session?.window?.destroy();
}
