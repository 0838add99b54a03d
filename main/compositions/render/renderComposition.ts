import { lstat, mkdir, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ZeravuraruRenderProgress } from '../../../bridge/events/compositions';
import type { FontSpec } from '../../../common/compositions';
import { isInside } from '../../../platform/files';
import { spawnZeravurarusCli, stopZeravurarusCli } from '../commandLine/commandLine';
import { fontCatalog, readyWorkspaceFonts } from '../fonts';
import { COMPOSITION_FILE, type WorkspaceSnapshot } from '../workspace/WorkspaceSnapshot';
import { assignMediaElementIds } from './assignMediaElementIds';
import { readProgress } from './readProgress';

export interface RenderOptions {
  fps?: number;
  quality?: string;
  format?: string;
  /** Catalog fonts that the workspace must have besides those that ship with the program. */
  fonts?: FontSpec[];
  signal?: AbortSignal;
  onProgress?(progress: ZeravuraruRenderProgress): void;
}

export interface ZeravuraruRenderResult {
  output: string;
  /** Always 0: the film is not measured. */
  duration: number;
  /** Bytes. */
  size: number;
}

/**
 * Makes the film of a workspace. It takes the place of the earlier one when it is complete; after a failure or a
 * stop that one is still there, and no process is left.
 */
export async function renderComposition(
  snapshot: WorkspaceSnapshot,
  { fps = 30, quality = 'standard', format = 'mp4', fonts, signal, onProgress }: RenderOptions = {},
): Promise<ZeravuraruRenderResult> {
  const { workspaceRoot, exportPath } = snapshot;
  signal?.throwIfAborted();
  onProgress?.({ state: 'preparing', progress: 0, message: 'Preparing Zeravuraru render' });
  await checkPlaces(snapshot);
  await readyWorkspaceFonts(workspaceRoot, 'zeravuraru-render');
  if (fonts?.length) await fontCatalog().materializeFontsToDir(join(workspaceRoot, 'fonts'), fonts);
  await assignMediaElementIds(workspaceRoot);
  signal?.throwIfAborted();

  const choices = { output: exportPath, fps, quality, format, workers: 1 };
  const args = Object.entries(choices).flatMap(([name, value]) => [`--${name}`, String(value)]);
  await runRender(workspaceRoot, ['render', ...args], { signal, onProgress });
  onProgress?.({ state: 'complete', progress: 1, message: 'Zeravuraru render complete' });
  return { output: exportPath, duration: 0, size: (await stat(exportPath)).size };
}

/** Links must not lead the reading or the writing out of the workspace. */
async function checkPlaces(snapshot: WorkspaceSnapshot): Promise<void> {
  const { workspaceRoot, compositionPath, exportsDir, exportPath } = snapshot;
  const composition = await realpath(compositionPath).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
    throw new Error(`There is no ${COMPOSITION_FILE} in ${workspaceRoot}`);
  });
  const workspace = await realpath(workspaceRoot);
  await mkdir(exportsDir, { recursive: true });
  for (const place of [composition, await realpath(exportsDir)]) {
    if (!isInside(workspace, place)) throw new Error(`Path escapes workspace: ${place}`);
  }
  const earlier = await lstat(exportPath).catch(() => undefined);
  if (earlier?.isSymbolicLink()) throw new Error(`Refusing to render through symlink output: ${exportPath}`);
}

function runRender(
  workspace: string,
  args: string[],
  { signal, onProgress }: Pick<RenderOptions, 'signal' | 'onProgress'>,
): Promise<void> {
  const child = spawnZeravurarusCli(workspace, args, 'production');
  const stop = () => stopZeravurarusCli(child);
  signal?.addEventListener('abort', stop, { once: true });
  let output = '';
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', (chunk: string) => {
      output += chunk;
      if (!signal?.aborted) onProgress?.(readProgress(chunk));
    });
  }
  return new Promise<void>((resolve, reject) => {
    child.once('error', (error) => reject(new Error(`Failed to start zeravurarus render: ${error.message}`)));
    // Also after a stop: whoever hears of it may rely on the program being gone.
    child.once('close', (code) => {
      if (signal?.aborted) reject(signal.reason);
      else if (code === 0) resolve();
      else reject(new Error(`zeravurarus render failed with exit code ${code}\n${output}`));
    });
  }).finally(() => signal?.removeEventListener('abort', stop));
}
