import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, open, readdir, readFile, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { listFiles, writeJsonAtomic } from '../files';
import { installedFile } from './installation';
import type { Feed } from './updateFeed';

// This file is among the first that a start reads. The two large packages that updates need come with the first update.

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

/** Everything an update ever makes beside the versions: their folders, their archives, a half-written installed.json. */
const MADE_HERE = /^(\d+\.\d+\.\d+(\.tar\.gz)?|\..+\.tmp)$/;

export interface UpdaterParts {
  /** The folder of the running version, one of those that are installed. */
  programFolder(): string;
  isPackaged(): boolean;
  version(): string;
}

/**
 * Updates from a folder on a web server that holds `latest.json` and the packages it names, which are
 * gzipped tar archives of a version's whole folder.
 */
export class Updater {
  private found: { feed: Feed; feedUrl: URL } | undefined;
  private removal = Promise.resolve();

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
    const { feedSchema } = await import('./updateFeed');
    const feed = feedSchema.parse(await response.json());
    this.found = isNewer(feed.version, this.parts.version()) ? { feed, feedUrl: folder } : undefined;
    if (!this.found) return undefined;
    const { version, releaseDate, releaseNotes } = feed;
    return { version, releaseDate, releaseNotes };
  }

  /** Downloads the release of the last check, and fails when it is not the package that the feed names. */
  async download(onProgress: (progress: DownloadProgress) => void = () => {}): Promise<void> {
    const { feed, feedUrl, archive } = this.requireFound();
    const offer = feed.packages[`${process.platform}-${process.arch}`];
    if (!offer) throw new Error(`Version ${feed.version} has no package for this system`);
    // Of this very version it may find a part.
    await this.removal;
    try {
      await fetchPackage(new URL(encodeURIComponent(offer.file), feedUrl), archive, offer, onProgress);
    } catch (error) {
      await rm(archive, { force: true });
      throw error;
    }
  }

  /** Puts the downloaded version beside the running one: the next start opens it. */
  async install(): Promise<void> {
    const { feed, archive, folder } = this.requireFound();
    const isInstalled = async () => (await this.readInstalled()) === feed.version;
    try {
      if (await isInstalled()) return;
      await rm(folder, { recursive: true, force: true });
      await unpack(archive, folder);
      await requireUsable(folder, feed.version);
      await syncFiles(folder);
      await writeJsonAtomic(this.installedFile, { version: feed.version }, { durable: true });
    } catch (error) {
      // Even a failed write may have put the new name there.
      if (!(await isInstalled())) await rm(folder, { recursive: true, force: true });
      throw error;
    } finally {
      await rm(archive, { force: true });
    }
  }

  /** Removes what updates have left: the version before this one, and the parts of one that was broken off. */
  removeOldVersions(): Promise<void> {
    if (this.isAvailable()) this.removal = this.removeUnused();
    return this.removal;
  }

  private async removeUnused(): Promise<void> {
    const used = [basename(this.parts.programFolder()), await this.readInstalled()];
    for (const name of await readdir(this.installation)) {
      if (!MADE_HERE.test(name) || used.includes(name)) continue;
      const path = join(this.installation, name);
      // What Windows still holds then goes after the next start.
      await rm(path, { recursive: true, force: true, maxRetries: 5 }).catch(() => undefined);
    }
  }

  private async readInstalled(): Promise<string> {
    return JSON.parse(await readFile(this.installedFile, 'utf8')).version;
  }

  private get installedFile(): string {
    return installedFile(this.parts.programFolder());
  }

  private get installation(): string {
    return dirname(this.installedFile);
  }

  private requireFound() {
    this.requireInstalled();
    if (!this.found) throw new Error('No update was found');
    const folder = join(this.installation, this.found.feed.version);
    return { ...this.found, folder, archive: `${folder}.tar.gz` };
  }

  private requireInstalled(): void {
    if (!this.isAvailable()) throw new Error('Only an installed program updates itself');
  }
}

async function fetchPackage(
  address: URL,
  file: string,
  { size, sha512 }: Feed['packages'][string],
  onProgress: (progress: DownloadProgress) => void,
): Promise<void> {
  const response = await fetch(address);
  if (!response.ok || !response.body) throw new Error(`The download was answered ${response.status}`);
  const hash = createHash('sha512');
  let transferred = 0;
  const measure = new Transform({
    transform(chunk, _, pass) {
      hash.update(chunk);
      transferred += chunk.length;
      onProgress({ percent: (transferred / size) * 100, transferred, total: size });
      pass(null, chunk);
    },
  });
  await pipeline(Readable.fromWeb(response.body as never), measure, createWriteStream(file));
  if (hash.digest('base64') !== sha512) throw new Error('The downloaded package is damaged');
}

async function unpack(archive: string, folder: string): Promise<void> {
  await mkdir(folder);
  let failure: Error | undefined;
  const onwarn = (_: string, message: string, data: object) => {
    failure ??= data instanceof Error ? data : new Error(message);
  };
  // It leaves out what it cannot write, as on a full disk. Its strict way fails while it still goes on writing.
  const { x: extract } = await import('tar');
  await extract({ file: archive, cwd: folder, strip: 1, onwarn });
  if (failure) throw failure;
}

/** Afterwards the old version is gone, so the new one must be what it says and run with the Node.js of this machine. */
async function requireUsable(folder: string, wanted: string): Promise<void> {
  const { version, engines } = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8'));
  if (version !== wanted) throw new Error('The downloaded package holds another version');
  const [node] = /[\d.]+/.exec(engines?.node) ?? [];
  if (node && isNewer(node, process.versions.node)) {
    throw new Error(`Version ${version} needs Node.js ${node}; this is ${process.versions.node}`);
  }
}

/** The system writes to the disk when it likes; a power cut would leave empty files in a version that is in use. */
async function syncFiles(folder: string): Promise<void> {
  const files = (await listFiles(folder)).values();
  const syncNext = async () => {
    for (const { path } of files) {
      const handle = await open(path, 'r+'); // Windows syncs only what may be written
      await handle.sync().finally(() => handle.close());
    }
  };
  await Promise.all([syncNext(), syncNext(), syncNext(), syncNext()]);
}

function isNewer(version: string, than: string): boolean {
  return version.localeCompare(than, 'en', { numeric: true }) > 0;
}
