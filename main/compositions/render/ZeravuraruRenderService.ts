import { stat } from 'node:fs/promises';
import type { ZeravuraruRenderProgress } from '../../../bridge/events/compositions';
import type { FontSpec } from '../../../common/compositions';
import { spawnZeravurarusCli, stopZeravurarusCli } from '../commandLine/commandLine';
import { keepFilmSources, readFilmSources } from '../film/filmSources';
import { fontCatalogService, readyWorkspaceFonts } from '../fonts';
import { resolveCompositionFile } from '../workspace/compositionFile';
import { assignMediaElementIds } from './assignMediaElementIds';

export interface ZeravuraruRenderRequest {
  /** The workspace folder. */
  projectDir: string;
  outputPath: string;
  compositionPath?: string;
  fps?: number;
  quality?: string;
  format?: string;
  workers?: number;
  /** Catalog fonts that the workspace must have besides those that ship with the program. */
  fonts?: FontSpec[];
  signal?: AbortSignal;
}

export interface ZeravuraruRenderResult {
  output: string;
  /** Always 0: the film is not measured. */
  duration: number;
  /** Bytes. */
  size: number;
}

const INITIAL_RENDER_PROGRESS: ZeravuraruRenderProgress = {
  state: 'preparing',
  progress: 0,
  message: 'Preparing Zeravuraru render',
};

/** Makes films, one at a time. */
export class ZeravuraruRenderService {
  private progress = INITIAL_RENDER_PROGRESS;
  private stopper = new AbortController();

  constructor(private readonly onProgress?: (progress: ZeravuraruRenderProgress) => void) {}

  /**
   * Makes the film of a workspace. It takes the place of the earlier one when it is complete; after a failure or a
   * stop that one is still there, and no process is left.
   */
  async render(request: ZeravuraruRenderRequest): Promise<ZeravuraruRenderResult> {
    const { projectDir, outputPath, compositionPath, fonts } = request;
    const signal = AbortSignal.any([this.stopper.signal, ...(request.signal ? [request.signal] : [])]);
    try {
      signal.throwIfAborted();
      this.publishProgress(INITIAL_RENDER_PROGRESS);
      await readyWorkspaceFonts(projectDir, 'zeravuraru-render');
      await fontCatalogService?.prepareProjectFonts(projectDir, fonts);
      signal.throwIfAborted();
      resolveCompositionFile(projectDir, compositionPath);
      await assignMediaElementIds(projectDir);
      signal.throwIfAborted();
      const sources = await readFilmSources(projectDir).catch(() => undefined);
      await this.runRenderProcess(request, signal);
      // Without it the times of the files must do.
      if (sources) await keepFilmSources(projectDir, outputPath, sources).catch(() => undefined);
      return { output: outputPath, duration: 0, size: (await stat(outputPath)).size };
    } finally {
      this.stopper = new AbortController();
    }
  }

  /** Stops the render. One that is still to come does not begin. */
  cancel(): void {
    this.stopper.abort(new DOMException('The render was cancelled', 'AbortError'));
  }

  /** The latest progress, also of a render that has ended. */
  getProgress(): ZeravuraruRenderProgress {
    return this.progress;
  }

  private publishProgress(progress: ZeravuraruRenderProgress): void {
    this.progress = progress;
    this.onProgress?.(progress);
  }

  private runRenderProcess(request: ZeravuraruRenderRequest, signal: AbortSignal): Promise<void> {
    const { projectDir, outputPath, fps = 30, quality = 'standard', format = 'mp4', workers = 1 } = request;
    const args = buildRenderCliArgs(outputPath, fps, quality, format, workers);
    const child = spawnZeravurarusCli(projectDir, args, 'production');
    const stop = () => stopZeravurarusCli(child);
    signal.addEventListener('abort', stop, { once: true });
    let output = '';
    for (const stream of [child.stdout!, child.stderr!]) {
      stream.setEncoding('utf8').on('data', (chunk: string) => {
        output += chunk;
        if (!signal.aborted) this.publishProgress(parseProgress(chunk));
      });
    }
    return new Promise<void>((resolve, reject) => {
      child.once('error', (error) =>
        reject(new Error(`Failed to start zeravurarus render: ${error.message}`)),
      );
      // Also after a stop: whoever hears of it may rely on the program being gone.
      child.once('close', (code) => {
        if (signal.aborted) return reject(signal.reason);
        if (code !== 0) {
          const failure = new Error(`zeravurarus render failed with exit code ${code}\n${output}`);
          // In the renderer's own words.
          const isFull = /the disk is full/i.test(output);
          return reject(Object.assign(failure, isFull && { code: 'ENOSPC' }));
        }
        this.publishProgress({ state: 'complete', progress: 1, message: 'Zeravuraru render complete' });
        resolve();
      });
    }).finally(() => signal.removeEventListener('abort', stop));
  }
}

export function buildRenderCliArgs(
  outputPath: string,
  fps: number,
  quality: string,
  format: string,
  workers: number,
): string[] {
  const choices = { output: outputPath, fps, quality, format, workers };
  return ['render', ...Object.entries(choices).flatMap(([name, value]) => [`--${name}`, String(value)])];
}

/** How far a render is, judged by the renderer's latest output. */
export function parseProgress(output: string): ZeravuraruRenderProgress {
  const message = output.trim();
  if (/encode/i.test(output)) return { state: 'encoding', progress: 0.8, message };
  if (/render/i.test(output)) {
    const [done = 0, frames = 1] = (/.*frame (\d+)\/(\d+)/is.exec(output) ?? []).slice(1).map(Number);
    const share = Math.min(1, done / (frames || 1));
    return { state: 'rendering', progress: 0.4 + 0.4 * share, message };
  }
  return { ...INITIAL_RENDER_PROGRESS, progress: 0.1, ...(message && { message }) };
}
