import { readdir, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { extname, isAbsolute, join, relative, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { PAGE_HOST, refusalFor } from '../../../platform/desktop';
import { createLocalFileResponse, type FileAnswer, resolveInside } from '../../../platform/files';

const FIRST_PORT = 12308;
const LAST_PORT = 12320;
/** Windows keeps whole ranges of ports for itself, and refuses them with the second. */
const BUSY = ['EADDRINUSE', 'EACCES'];
/** What the tools leave in the system's temporary folder to be shown: thumbnails and previews. */
const SCRATCH_NAMES = /^(tl-thumbs-|tl-preview-)/;
const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp', '.svg'];

/**
 * Serves local files to the program's windows at ordinary addresses, with ranges, for players and waveforms.
 * Anything on this machine may knock at a loopback port, so it answers only our windows, and only from the
 * folders and files it was told of.
 */
export class AssetServer {
  private server: Server | undefined;
  private port = 0;
  private readonly pickedFiles = new Set<string>();

  /** `folders` is asked at each request: the projects folder can move while the program runs. */
  constructor(private readonly folders: () => string[]) {}

  /** Listens on the first free port from `port` to `last`, and answers it. */
  async start(port = FIRST_PORT, last = LAST_PORT): Promise<number> {
    const server = createServer((request, response) => {
      this.answer(request, response).catch(() => response.destroy());
    });
    try {
      await new Promise<void>((done, fail) => {
        server.once('error', fail);
        server.listen(port, '127.0.0.1', done);
      });
    } catch (error) {
      if (!BUSY.includes((error as NodeJS.ErrnoException).code ?? '') || port >= last) throw error;
      return this.start(port + 1, last);
    }
    this.server = server;
    this.port = (server.address() as AddressInfo).port;
    return this.port;
  }

  /** The windows' own host name leads here too, and only under it do they send what proves them ours. */
  getBaseUrl(): string {
    return `http://${PAGE_HOST}:${this.port}`;
  }

  toUrl(path: string): string {
    return `${this.getBaseUrl()}/?path=${encodeURIComponent(path)}`;
  }

  /** Files that the user picked may be shown, wherever they lie. */
  allowFiles(paths: string[]): void {
    for (const path of paths) this.pickedFiles.add(resolve(path));
  }

  async stop(): Promise<void> {
    const { server } = this;
    this.server = undefined;
    if (!server) return;
    await new Promise<void>((done) => {
      server.close(() => done());
      server.closeAllConnections();
    });
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { status, headers, body } = await this.answerFor(request);
    // A drawing or page of a project that is shown in a frame must not read what else lies here.
    response.writeHead(status, {
      ...headers,
      'Content-Security-Policy': 'sandbox',
      // The program's own page may also read what it plays: for waves and stills.
      'Access-Control-Allow-Origin': `http://${PAGE_HOST}`,
      'Access-Control-Allow-Credentials': 'true',
    });
    if (typeof body === 'string' || request.method === 'HEAD') {
      response.end(request.method === 'HEAD' ? undefined : body);
      if (typeof body !== 'string') body.destroy();
    } else await pipeline(body, response);
  }

  private async answerFor(request: IncomingMessage): Promise<FileAnswer> {
    const refusal = refusalFor(request, [`${PAGE_HOST}:${this.port}`]);
    if (refusal) return say(refusal.status, refusal.text);
    const path = new URL(request.url ?? '/', this.getBaseUrl()).searchParams.get('path');
    if (!path) return say(400, 'Missing path parameter');
    if (!this.mayServe(path)) return say(403, 'Not a file of this program');
    try {
      const file = (await stat(path)).isDirectory() ? await findFirstImage(path) : path;
      if (!file) return say(404, 'Directory contains no images');
      const answer = await createLocalFileResponse(
        { headers: { range: firstRange(request.headers.range) } },
        file,
      );
      if (answer.status < 400) return answer;
    } catch {}
    return say(404, 'File not found');
  }

  private mayServe(path: string): boolean {
    if (!isAbsolute(path)) return false;
    if (this.pickedFiles.has(resolve(path))) return true;
    if (this.folders().some((folder) => resolveInside(folder, path))) return true;
    const scratch = resolveInside(tmpdir(), path);
    return scratch !== undefined && SCRATCH_NAMES.test(relative(tmpdir(), scratch));
  }
}

const say = (status: number, body: string): FileAnswer => ({ status, headers: {}, body });

/** Players ask for one range; of a list only its first is served, and every range must name its start. */
function firstRange(header: string | undefined): string | undefined {
  if (header === undefined) return undefined;
  return /^bytes=\d+-\d*/.exec(header)?.[0] ?? 'none';
}

/** The first picture of a folder, else the first of its subfolders, depth first. */
async function findFirstImage(folder: string): Promise<string | undefined> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const image = entries.find(
    (entry) => entry.isFile() && IMAGE_EXTENSIONS.includes(extname(entry.name).toLowerCase()),
  );
  if (image) return join(folder, image.name);
  for (const entry of entries) {
    const found = entry.isDirectory() && (await findFirstImage(join(folder, entry.name)));
    if (found) return found;
  }
  return undefined;
}
