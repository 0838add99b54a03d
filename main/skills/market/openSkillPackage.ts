import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type Entry, openPromise } from 'yauzl';
import { makeFolder, resolveInside } from '../../../platform/files';
import { hostedFailure, NonsenseAnswer, request, saveBody } from '../../remote';
import { checkZipEntries, LARGEST_PACKAGE_BYTES } from '../checkSkillPackage';
import type { PlacedEntry } from './selectSkillEntries';

const ANSWER_MS = 30_000;
const DOWNLOAD_MS = 10 * 60_000;

export interface PackageEntry {
  name: string;
  isDirectory: boolean;
  uncompressedSize: number;
  entry: Entry;
}

export interface SkillPackage {
  entries: PackageEntry[];
  /** Writes the entries into an empty folder. */
  unpack(entries: readonly PlacedEntry<PackageEntry>[], folder: string): Promise<void>;
}

/** Fetches an archive of skills and hands it to `use`; afterwards it is gone again. `name` is that of its file. */
export async function withSkillPackage<Result>(
  address: string,
  name: string,
  use: (skills: SkillPackage) => Promise<Result>,
): Promise<Result> {
  const file = join(tmpdir(), name);
  try {
    const response = await request(address, {
      checkHop: refuseOpenHop,
      headersWithin: ANSWER_MS,
      within: DOWNLOAD_MS,
      // Larger than what may be unpacked: an archive can hold other skills as well.
      maxBytes: 2 * LARGEST_PACKAGE_BYTES,
    });
    if (!response.ok) {
      await response.body?.cancel();
      throw hostedFailure({ message: `HTTP ${response.status}`, status: response.status });
    }
    await saveBody(response, file);
    return await openPackage(file, use);
  } finally {
    await rm(file, { force: true }).catch(() => undefined);
  }
}

/** Agents run scripts of their skills: what came over an open connection may have been changed on its way. */
function refuseOpenHop({ protocol, hostname }: URL): void {
  const isOwnMachine = /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);
  if (protocol === 'https:' || (protocol === 'http:' && isOwnMachine)) return;
  throw new Error(`Only https: addresses are allowed, not ${protocol}`);
}

async function openPackage<Result>(
  file: string,
  use: (skills: SkillPackage) => Promise<Result>,
): Promise<Result> {
  // Names stay as they are: an entry that leads out of the folder is for us to refuse, with its name.
  const zip = await openPromise(file, { autoClose: false, decodeStrings: false }).catch((cause) => {
    throw new NonsenseAnswer('The answer is no ZIP archive', { cause });
  });
  try {
    const entries: PackageEntry[] = [];
    for await (const entry of zip.eachEntry()) {
      const name = readName(entry.fileName as unknown as Buffer);
      const { uncompressedSize } = entry;
      entries.push({ name, isDirectory: name.endsWith('/'), uncompressedSize, entry });
    }
    return await use({
      entries,
      async unpack(placed, folder) {
        refuseUnsafe(placed);
        for (const { relativePath, isDirectory, entry } of placed) {
          const target = resolveInside(folder, relativePath);
          if (!target) throw new Error(`Unsafe extraction target: ${relativePath}`);
          await makeFolder(isDirectory ? target : dirname(target));
          // An entry that turns out larger than it says ends here: the sizes were checked.
          if (!isDirectory) {
            await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(target));
          }
        }
      },
    });
  } finally {
    zip.close();
  }
}

export function refuseUnsafe(entries: readonly PlacedEntry<PackageEntry>[]): void {
  const problems = checkZipEntries(entries);
  if (problems.length > 0) throw new Error(problems.join('; '));
}

/** Archives made on Chinese Windows have their names in its own letters, and few say which they use. */
function readName(bytes: Buffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('gb18030').decode(bytes);
  }
}
