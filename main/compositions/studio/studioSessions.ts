import type { AspectRatio } from '../../../common/visual-spec';
import { createWindow, type Window } from '../../../platform/desktop';
import { WINDOW_BACKGROUND } from '../../shell';
import { readyWorkspaceFonts } from '../fonts';
import { copyCompositionTemplate } from '../workspace/compositionTemplate';
import { type Preview, startPreview } from './startPreview';

/** The exit code of a preview that was told to end. */
const STOPPED = 130;

/** A preview, from the moment it is asked for: two requests share one. */
interface Session {
  opened: Promise<Preview>;
  cancel: AbortController;
  window?: Window;
}

const sessions = new Map<string, Session>();

/** Names the preview of a project, or of one of its episodes. */
export function buildZeravuraruStudioSessionKey(projectId: string, episodeId?: string): string {
  return episodeId ? `${projectId}::${episodeId}` : projectId;
}

export interface StudioOptions {
  /** The project's frame, for a workspace that has lost its page. */
  aspectRatio: AspectRatio;
  showWindow?: boolean;
}

/** Shows the composition of a workspace live, in a window of its own. An open one comes to the front. */
export async function openStudio(
  workspace: string,
  key: string,
  { aspectRatio, showWindow = true }: StudioOptions,
): Promise<{ port: number }> {
  const session = sessions.get(key) ?? startSession(workspace, key, aspectRatio);
  const { port, address } = await session.opened;
  if (showWindow) await showSession(session, key, address);
  return { port };
}

function startSession(workspace: string, key: string, aspectRatio: AspectRatio): Session {
  const cancel = new AbortController();
  const session: Session = { opened: prepare(workspace, aspectRatio, cancel.signal), cancel };
  sessions.set(key, session);
  const end = () => endSession(session, key);
  session.opened.then(async (preview) => {
    const code = await preview.ended;
    if (code && code !== STOPPED) console.warn(`Zeravuraru Studio for ${key} exited with code ${code}`);
    await end();
  }, end);
  return session;
}

async function prepare(workspace: string, aspectRatio: AspectRatio, signal: AbortSignal): Promise<Preview> {
  await copyCompositionTemplate(workspace, { aspectRatio, keepExisting: true });
  await readyWorkspaceFonts(workspace, 'zeravuraru-studio');
  return startPreview(workspace, signal);
}

async function showSession(session: Session, key: string, address: string): Promise<void> {
  if (session.window) return session.window.focus();
  const title = `Zeravuraru Studio — ${key}`;
  session.window = createWindow({ width: 1400, height: 900, title, backgroundColor: WINDOW_BACKGROUND });
  session.window.on('closed', () => void endSession(session, key));
  try {
    await session.window.loadAddress(address);
  } catch (error) {
    await endSession(session, key);
    throw error;
  }
}

/** Ends what is left of a preview: its start, its server, its window. The next request begins a new one. */
async function endSession(session: Session, key: string): Promise<void> {
  if (sessions.get(key) === session) sessions.delete(key);
  session.cancel.abort(new Error('The preview was closed'));
  const preview = await session.opened.catch(() => undefined);
  await preview?.stop();
  await session.window?.destroy();
}

export async function closeStudio(key: string): Promise<void> {
  const session = sessions.get(key);
  if (session) await endSession(session, key);
}

/** Closes the preview of a project, or those of all its episodes. */
export async function closeProjectStudios(projectId: string): Promise<void> {
  const isOfProject = (key: string) => key === projectId || key.startsWith(`${projectId}::`);
  await Promise.all([...sessions.keys()].filter(isOfProject).map(closeStudio));
}

export async function closeAllStudios(): Promise<void> {
  await Promise.all([...sessions.keys()].map(closeStudio));
}
