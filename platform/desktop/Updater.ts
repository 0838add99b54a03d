import { createHash } from 'node:crypto';
import { createWriteStream, existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { x as unpack } from 'tar';
import { z } from 'zod';

export interface Release {
  version: string;
  releaseDate: string;
  releaseNotes: string | { note: string }[];
}

export interface DownloadProgress {
  percent: number;
  transferred: number;
  total: number;
}

const feedSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  releaseDate: z.string().default(''),
  releaseNotes: z.union([z.string(), z.array(z.object({ note: z.string() }))]).default(''),
  /** By system and processor: "linux-x64". */
  packages: z.record(
    z.string(),
    z.object({ file: z.string(), size: z.number(), sha512: z.string().describe('in Base64') }),
  ),
});

type Feed = z.infer<typeof feedSchema>;

export interface UpdaterParts {
  /** The folder of the running program, which a new version replaces. */
  programFolder(): string;
  isPackaged(): boolean;
  version(): string;
  /** Runs the task once every window is closed and the program is about to end. */
  whenQuit(task: () => Promise<void>): void;
}

/**
 * Updates from a folder on a web server that holds `latest.json` and the packages it names, which are
 * gzipped tar archives of the whole program folder.
 */
export class Updater {
  private found: { feed: Feed; feedUrl: URL } | undefined;
  private installs = false;

  constructor(private readonly parts: UpdaterParts) {}

  /** Only an installed program updates itself, never a checkout; the other members then throw. */
  isAvailable(): boolean {
    return this.parts.isPackaged();
  }

  /** The feed's release when it is newer than the running program. */
  async check(feedUrl: string): Promise<Release | undefined> {
    this.requireInstalled();
    const folder = new URL(feedUrl.endsWith('/') ? feedUrl : `${feedUrl}/`);
    const isLocal = folder.hostname === '127.0.0.1' || folder.hostname === 'localhost';
    if (folder.protocol !== 'https:' && !isLocal) throw new Error('Updates are read over https only');
    const response = await fetch(new URL('latest.json', folder));
    if (!response.ok) throw new Error(`The update feed answered ${response.status}`);
    const feed = feedSchema.parse(await response.json());
    this.found = isNewer(feed.version, this.parts.version()) ? { feed, feedUrl: folder } : undefined;
    if (!this.found) return undefined;
    const { version, releaseDate, releaseNotes } = feed;
    return { version, releaseDate, releaseNotes };
  }

  /** Downloads the release of the last check beside the program and checks it; it can then be installed. */
  async download(onProgress: (progress: DownloadProgress) => void = () => {}): Promise<void> {
    this.requireInstalled();
    if (!this.found) throw new Error('No update was found');
    const { feed, feedUrl } = this.found;
    const offer = feed.packages[`${process.platform}-${process.arch}`];
    if (!offer) throw new Error(`Version ${feed.version} has no package for this system`);
    const response = await fetch(new URL(encodeURIComponent(offer.file), feedUrl));
    if (!response.ok || !response.body) throw new Error(`The download was answered ${response.status}`);

    const archive = `${this.next}.tar.gz`;
    const hash = createHash('sha512');
    let transferred = 0;
    const measure = new Transform({
      transform(chunk, _, pass) {
        hash.update(chunk);
        transferred += chunk.length;
        onProgress({ percent: (transferred / offer.size) * 100, transferred, total: offer.size });
        pass(null, chunk);
      },
    });
    try {
      await pipeline(Readable.fromWeb(response.body as never), measure, createWriteStream(archive));
      if (hash.digest('base64') !== offer.sha512) throw new Error('The downloaded package is damaged');
      await rm(this.next, { recursive: true, force: true });
      await mkdir(this.next);
      await unpack({ file: archive, cwd: this.next, strip: 1 });
      const { version } = JSON.parse(await readFile(join(this.next, 'package.json'), 'utf8'));
      if (version !== feed.version) throw new Error('The downloaded package holds another version');
    } catch (error) {
      await rm(this.next, { recursive: true, force: true });
      throw error;
    } finally {
      await rm(archive, { force: true });
    }
  }

  /** Puts the downloaded version in place when the program quits. */
  installOnQuit(): void {
    this.requireInstalled();
    if (!existsSync(this.next)) throw new Error('No update has been downloaded');
    if (!this.installs) this.parts.whenQuit(() => this.install());
    this.installs = true;
  }

  private async install(): Promise<void> {
    const program = this.parts.programFolder();
    const old = `${program}.old`;
    await rm(old, { recursive: true, force: true });
    await rename(program, old);
    try {
      await rename(this.next, program);
    } catch (error) {
      await rename(old, program);
      throw error;
    }
    await rm(old, { recursive: true, force: true }).catch(() => {}); // removed by the next update
  }

  /** On the same disk as the program, so that it takes its place in one step. */
  private get next(): string {
    const program = this.parts.programFolder();
    return join(dirname(program), `${basename(program)}.next`);
  }

  private requireInstalled(): void {
    if (!this.isAvailable()) throw new Error('Only an installed program updates itself');
  }
}

function isNewer(version: string, than: string): boolean {
  const [a, b] = [version, than].map((text) => text.split('.').map(Number)) as [number[], number[]];
  const differs = a.findIndex((part, i) => part !== b[i]);
  return differs !== -1 && a[differs]! > b[differs]!;
}
