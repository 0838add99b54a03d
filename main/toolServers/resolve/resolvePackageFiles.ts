/*
 * Checks the shipped Resolve MCP archive against its manifest and swaps its contents into the
 * install folder. `readResolvePackage` comes first, and the manifest and bytes it returns are what
 * `extractResolvePackage` unpacks. Unpacking happens in a work folder beside the target, which is
 * touched only once the new package is complete. What fails in either step reaches the caller as a
 * `ResolveMcpPackageError`, mostly by way of `orPackageError`.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { messageOf } from '../../../common/errors';
import { isPlainObject } from '../../../common/json';
import { makeFolder, renameWhenFree, writeJsonAtomic } from '../../../platform/files';
import { RESOLVE_PACKAGE, type ResolvePackageManifest } from '../../../platform/resolve';

// The archive that ships with the studio, and the folder into which it is unpacked.

/** The package is damaged or incomplete: only a new copy of the studio helps. */
export class ResolveMcpPackageError extends Error {
  override readonly name = 'ResolveMcpPackageError';
  readonly reason = 'package_integrity_failed';
}

/**
 * The bytes stay in memory between check and unpacking, so a file that changes on disk in the
 * meantime has no effect.
 */
export interface ResolvePackage {
  manifest: ResolvePackageManifest;
  archive: Buffer;
}

/**
 * Other fields of the manifest are dropped, so the copy written into the install folder holds just
 * these.
 */
const FIELDS = ['name', 'version', 'tarballUrl', 'integrity', 'commit'] as const;
const DAMAGED = 'Packaged Resolve MCP tarball failed SHA-512 SRI verification. Reinstall Tessaloom.';
const WORK_PREFIX = '.davinci-resolve-mcp-extract-';

function readResolveManifest(value: unknown): ResolvePackageManifest {
  if (!isPlainObject(value)) throw new ResolveMcpPackageError('Resolve MCP manifest is missing or invalid');
  const entries = FIELDS.map((field) => {
    const text = value[field];
    if (typeof text === 'string' && text.trim()) return [field, text];
    throw new ResolveMcpPackageError(`Resolve MCP manifest is missing required field: ${field}`);
  });
  return Object.fromEntries(entries);
}

/** Fails unless the archive is the one that its manifest describes. */
export async function readResolvePackage(folder: string): Promise<ResolvePackage> {
  const file = join(folder, RESOLVE_PACKAGE.manifest);
  if (!existsSync(file)) throw new ResolveMcpPackageError(`Resolve MCP manifest not found: ${file}`);
  const manifest = await orPackageError('Failed to read Resolve MCP manifest', async () =>
    readResolveManifest(JSON.parse(await readFile(file, 'utf8'))),
  );
  const archive = await orPackageError('Failed to read Resolve MCP tarball', () =>
    readFile(join(folder, RESOLVE_PACKAGE.archive)),
  );
  const digest = createHash('sha512').update(archive).digest('base64');
  // The whole string is compared, so an integrity value with a second hash or an option behind it
  // fails as well.
  if (manifest.integrity !== `sha512-${digest}`) throw new ResolveMcpPackageError(DAMAGED);
  return { manifest, archive };
}

/** Puts the package in the place of whatever is in the install folder, which stays as it is when that fails. */
export async function extractResolvePackage(
  { manifest, archive }: ResolvePackage,
  installRoot: string,
): Promise<void> {
  await orPackageError('Failed to extract Resolve MCP package', async () => {
    const parent = dirname(installRoot);
    await makeFolder(parent);
    // A sibling of the install folder is on the same file system as a rule, which the rename at
    // the end needs.
    const work = await mkdtemp(join(parent, WORK_PREFIX));
    try {
      const unpacked = join(work, 'extract');
      await mkdir(unpacked);
      const { x: extract } = await import('tar');
      await pipeline(Readable.from([archive]), extract({ cwd: unpacked }));
      const inner = join(unpacked, 'package');
      // npm archives keep their files under `package/`; one without that folder is taken from its
      // root.
      const next = existsSync(inner) ? inner : unpacked;
      for (const path of RESOLVE_PACKAGE.requiredPaths) {
        if (existsSync(join(next, path))) continue;
        throw new ResolveMcpPackageError(`Extracted Resolve MCP package is missing required path: ${path}`);
      }
      // Written before the swap, so that the manifest arrives together with the files it
      // describes.
      await writeJsonAtomic(join(next, RESOLVE_PACKAGE.manifest), manifest);
      await replaceFolder(next, installRoot);
    } finally {
      await removeLeftovers(installRoot);
    }
  });
}

async function replaceFolder(next: string, target: string): Promise<void> {
  // For a folder `mcp` and process 4711 this is `mcp.bak.4711`; `removeLeftovers` finds it by the
  // part before the number.
  const backup = `${target}.bak.${process.pid}`;
  const hadOne = existsSync(target);
  if (hadOne) await renameWhenFree(target, backup);
  try {
    await renameWhenFree(next, target);
  } catch (error) {
    if (hadOne) await renameWhenFree(backup, target);
    throw error;
  }
}

/** Also those of a program that was killed meanwhile. */
async function removeLeftovers(installRoot: string): Promise<void> {
  const parent = dirname(installRoot);
  const backups = `${basename(installRoot)}.bak.`;
  // Errors are swallowed here and below, because one thrown from the `finally` would hide how the
  // extraction itself ended.
  for (const name of await readdir(parent).catch(() => [])) {
    if (!name.startsWith(WORK_PREFIX) && !name.startsWith(backups)) continue;
    await rm(join(parent, name), { recursive: true, force: true }).catch(() => undefined);
  }
}

async function orPackageError<Result>(prefix: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    // Passed on as it is, so a precise message such as the missing path gets no general prefix.
    if (error instanceof ResolveMcpPackageError) throw error;
    throw new ResolveMcpPackageError(`${prefix}: ${messageOf(error)}`);
  }
}
