import { createWindow, type Window } from '../../../platform/desktop';
import { copyCompositionTemplate } from '../../memory';
import { readyWorkspaceFonts } from '../fonts';
import { type Preview, startPreview } from './startPreview';

interface Session {
  preview: Preview;
  window?: Window;
}

/** By key, from the moment they are asked for: two requests share one preview. */
const sessions = new Map<string, { opened: Promise<Session>; cancel: AbortController }>();

/** Names the preview of a project, or of one of its episodes. */
export function buildZeravuraruStudioSessionKey(projectId: string, episodeId?: string): string {
  return episodeId ? `${projectId}::${episodeId}` : projectId;
}

/** Shows the composition of a workspace live, in a window of its own. An open one comes to the front. */
export async function openStudio(
  workspace: string,
  key: string,
  { showWindow = true }: { showWindow?: boolean } = {},
): Promise<{ port: number }> {
  const known = sessions.get(key) ?? startSession(workspace, key);
  const session = await known.opened;
  if (showWindow) await showSession(session, key);
  return { port: session.preview.port };
}

function startSession(workspace: string, key: string) {
  const cancel = new AbortController();
  const entry = { opened: prepare(workspace, cancel.signal), cancel };
  sessions.set(key, entry);
  const forget = () => {
    if (sessions.get(key) === entry) sessions.delete(key);
  };
  entry.opened.then(async (session) => {
    await session.preview.ended;
    forget();
    await session.window?.destroy();
  }, forget);
  return entry;
}

async function prepare(workspace: string, signal: AbortSignal): Promise<Session> {
  await copyCompositionTemplate(workspace, { keepExisting: true });
  await readyWorkspaceFonts(workspace, 'zeravuraru-studio');
  return { preview: await startPreview(workspace, signal) };
}

async function showSession(session: Session, key: string): Promise<void> {
  if (session.window) return session.window.focus();
  const title = `Zeravuraru Studio — ${key}`;
  const window = createWindow({ width: 1400, height: 900, title, backgroundColor: '#232428' });
  session.window = window;
  window.on('closed', () => void session.preview.stop());
  await window.loadAddress(session.preview.address);
}

/** Ends the preview and closes its window; one that is still starting fails. */
export async function closeStudio(key: string): Promise<void> {
  const entry = sessions.get(key);
  if (!entry) return;
  sessions.delete(key);
  entry.cancel.abort(new Error('The preview was closed'));
  const session = await entry.opened.catch(() => undefined);
  await session?.preview.stop();
}

export async function closeAllStudios(): Promise<void> {
  await Promise.all([...sessions.keys()].map(closeStudio));
}
