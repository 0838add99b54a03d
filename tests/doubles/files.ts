import { extname } from 'node:path';
import { type Answer, Double, type RecordedRequest } from './kit';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.wav': 'audio/wav',
  '.xml': 'application/xml',
  '.zip': 'application/zip',
};

/**
 * Any web server that hands out files: ranges, and whatever the scripted answers add (redirects, wrong or
 * missing lengths, cut and slow bodies). No request needs a key, and none should carry one.
 */
export class FilesDouble extends Double {
  private readonly files = new Map<string, { bytes: Buffer; type: string }>();

  constructor(options: { tls?: boolean } = {}) {
    super(options.tls ? 'secure files' : 'files', options);
    this.route('GET', '/.*', (request) => this.read(request));
    this.route('HEAD', '/.*', (request) => this.read(request));
  }

  /** Answers the file's address. */
  put(
    path: string,
    content: string | Uint8Array,
    type = TYPES[extname(path)] ?? 'application/octet-stream',
  ): string {
    this.files.set(path, { bytes: Buffer.from(content), type });
    return this.url + path;
  }

  private read(request: RecordedRequest): Answer {
    const file = this.files.get(decodeURIComponent(request.path));
    if (!file) return { status: 404, body: 'Not found' };
    const headers = { 'content-type': file.type, 'accept-ranges': 'bytes' };
    const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
    if (from === undefined) return { headers, body: file.bytes };
    const end = to ? Math.min(Number(to), file.bytes.length - 1) : file.bytes.length - 1;
    const range = { 'content-range': `bytes ${from}-${end}/${file.bytes.length}` };
    return {
      status: 206,
      headers: { ...headers, ...range },
      body: file.bytes.subarray(Number(from), end + 1),
    };
  }
}
