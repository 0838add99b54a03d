import { runWorker } from '../../../platform/workers';
import { type RequestOptions, request } from '../../remote';
import type { Page } from './toPage';

/** Fetches a public page. A large one takes seconds to read, in which the program would answer nobody. */
export async function fetchWebPage(url: string, limits: RequestOptions): Promise<Page> {
  const headers = { 'User-Agent': 'Tessaloom/1.0 (AI Agent)' };
  const response = await request(url, { ...limits, headers, publicOnly: true });
  if (!response.ok) throw new Error(`HTTP ${response.status}: ${response.statusText}`);
  const contentType = response.headers.get('content-type') ?? '';
  const page = { bytes: new Uint8Array(await response.arrayBuffer()), contentType };
  const texts = { failed: 'The page cannot be read', exited: 'Reading the page ended' };
  const script = new URL('./readWebPage.worker.ts', import.meta.url);
  return runWorker<Page>({ script, timeLimitMs: limits.within, texts }, page, limits.signal);
}
