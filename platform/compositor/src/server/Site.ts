import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createLocalFileResponse } from '../../../files';
import { assetsFolder, gsapFiles } from '../assets';
import type { PageFacts } from '../composition/readPageFacts';
import { findInWorkspace } from '../composition/resolveAddress';
import { OWN, servedPage } from '../composition/servedPage';
import type { Workspace } from '../composition/Workspace';
import type { NamedFiles } from '../files/NamedFiles';
import type { RuntimeSettings } from '../page/RuntimeSettings';

/** Page code is foreign: it gets nothing but what this server hands out, and no windows, dialogs or downloads. */
const PAGE_POLICY = [
  "default-src 'self' 'unsafe-inline' data: blob:",
  "object-src 'none'",
  "base-uri 'self'",
  'sandbox allow-scripts allow-same-origin',
].join('; ');

const SCRIPT = 'text/javascript; charset=utf-8';
const TEXT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': SCRIPT,
  '.mjs': SCRIPT,
  '.json': 'application/json',
  '.otf': 'font/otf',
  '.ttf': 'font/ttf',
  '.woff': 'font/woff',
  '.avif': 'image/avif',
  '.m4v': 'video/mp4',
  '.opus': 'audio/ogg',
};

/** Scripts must not measure text before the fonts are there, but a font that never comes must not hold them up. */
const GATE_LIMIT_MS = 10_000;

/** One browser's look at the page. */
interface Visit {
  page: PageFacts;
  fontsLoaded: Promise<void>;
  openGate(): void;
}

export interface SiteOptions {
  workspace: Workspace;
  /** Answers for what the page names from elsewhere. */
  files: NamedFiles;
  media: RuntimeSettings['media'];
  /** Sources that may show the page in a frame. */
  frameAncestors: string;
  /** One text for all browsers of a render; a preview reads it anew each time. */
  readPage(): Promise<PageFacts>;
  /** The picture of a video at a frame of the film. */
  picture?(media: number, frame: number): Promise<Uint8Array | undefined>;
}

/** Answers what the page of one workspace asks for. Who may ask is the server's concern. */
export class Site {
  settings: Partial<RuntimeSettings> = {};
  private readonly visits = new Map<string, Visit>();
  private readonly texts = new Map<string, Promise<Buffer>>();
  private readonly epoch = Date.now();
  private tickets = 0;

  constructor(private readonly options: SiteOptions) {}

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = (request.url ?? '/').replace(/[?#].*$/s, '');
    response.setHeader(
      'Content-Security-Policy',
      `${PAGE_POLICY}; frame-ancestors ${this.options.frameAncestors}`,
    );
    response.setHeader('X-Content-Type-Options', 'nosniff');
    if (path === '/' || path === '/index.html') return this.sendPage(response);
    if (path.startsWith(`${OWN}/`)) return this.answerOwn(path.split('/').slice(2), request, response);
    const name = decodeURIComponent(path);
    const file = /[/\\]\./.test(name) ? undefined : findInWorkspace(this.options.workspace, name);
    return file ? this.sendFile(file, request, response) : refuse(response, 404);
  }

  private async sendPage(response: ServerResponse): Promise<void> {
    const page = await this.options.readPage();
    const ticket = String(++this.tickets);
    let openGate = (): void => {};
    const fontsLoaded = new Promise<void>((done) => {
      openGate = done;
    });
    this.visits.set(ticket, { page, fontsLoaded, openGate });
    const served = servedPage(page.text, {
      media: this.options.media,
      composition: page.composition,
      gsapFiles: gsapFiles(),
      served: (address) => this.options.files.served(address),
      ticket,
    });
    response.setHeader('Cache-Control', 'no-store');
    send(response, 'text/html; charset=utf-8', served);
  }

  private async answerOwn(
    [route, first = '', second = '']: string[],
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    const visit = this.visits.get(first);
    switch (route) {
      case 'runtime':
        return visit ? send(response, SCRIPT, await this.runtime(first, visit.page)) : refuse(response, 404);
      case 'gate':
        await Promise.race([visit?.fontsLoaded, new Promise((done) => setTimeout(done, GATE_LIMIT_MS))]);
        return send(response, SCRIPT, '');
      case 'open':
        visit?.openGate();
        return send(response, 'text/plain', '');
      case 'gsap':
        if (!gsapFiles().has(first)) return refuse(response, 404);
        return this.sendFile(join(assetsFolder(), 'gsap', first), request, response);
      case 'picture': {
        const picture = await this.options.picture?.(Number(first), Number.parseInt(second, 10));
        if (!picture) return refuse(response, 404);
        // The page loads a picture and then shows it: the second time it must come from the browser's memory.
        response.setHeader('Cache-Control', 'max-age=3600');
        return send(response, picture[0] === 0x89 ? 'image/png' : 'image/jpeg', picture);
      }
      case 'file': {
        const file = await this.options.files.numbered(Number(first));
        return file ? this.sendFile(file, request, response) : refuse(response, 404);
      }
      default:
        return refuse(response, 404);
    }
  }

  private async runtime(
    ticket: string,
    { composition, usesGsap, usesStyleAnimations, unnamedFamilies }: PageFacts,
  ): Promise<string> {
    const settings: RuntimeSettings = {
      media: this.options.media,
      ticket,
      epoch: this.epoch,
      start: composition?.start ?? 0,
      outline: composition && {
        width: composition.width,
        height: composition.height,
        start: composition.start,
        duration: composition.duration,
      },
      usesGsap,
      usesStyleAnimations,
      unnamedFamilies,
      ...this.settings,
    };
    const script = await readFile(join(assetsFolder(), 'runtime.js'), 'utf8');
    return `window.__filmSettings = ${JSON.stringify(settings)};\n${script}`;
  }

  private async sendFile(file: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const type = TEXT_TYPES[extname(file).toLowerCase()];
    if (this.options.media === 'film' && type?.startsWith('text/')) {
      // An agent may edit the workspace while several browsers film it: all must see one text.
      const text = this.texts.get(file) ?? readFile(file);
      this.texts.set(file, text);
      return send(response, type, await text);
    }
    const { status, headers, body } = await createLocalFileResponse(request, file);
    delete headers['Access-Control-Allow-Origin'];
    response.writeHead(status, { ...headers, ...(type && { 'Content-Type': type }) });
    if (typeof body === 'string') response.end(body);
    else if (request.method === 'HEAD') response.end(() => body.destroy());
    else await pipeline(body, response);
  }
}

export function send(response: ServerResponse, type: string, body: string | Uint8Array): void {
  response.writeHead(200, { 'Content-Type': type, 'Content-Length': Buffer.byteLength(body) });
  response.end(body);
}

export function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status).end();
}
