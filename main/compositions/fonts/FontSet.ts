import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { FontSpec } from '../../../common/compositions';
import { app } from '../../../platform/desktop';
import { replaceFolder, resolveInside, writeJsonAtomic } from '../../../platform/files';
import { request, saveBody } from '../../remote';
import { FontCatalogError } from './FontCatalogError';
import { FONT_DOWNLOAD_MS, getUserFontsDir, isFolderName } from './userFonts';

const order = z.union([z.number(), z.string()]);

/** A set may come from elsewhere, and ids and weights become file names in workspaces. */
const fontManifest = z.object({
  version: order,
  generatedAt: order,
  fonts: z.array(
    z.object({
      fontId: z.string().refine(isFolderName),
      familyName: z.string(),
      license: z.string(),
      weights: z.array(
        z.object({
          weight: z.int(),
          style: z.enum(['normal', 'italic']).optional(),
          /** Relative to the set's folder. Two fonts may share one. */
          file: z.string(),
          sha256: z.string(),
        }),
      ),
    }),
  ),
});
type BundledFontManifest = z.infer<typeof fontManifest>;
export type BundledFont = BundledFontManifest['fonts'][number];

interface OpenSet {
  folder: string;
  manifest: BundledFontManifest;
}

/** The fonts that ship with the program, or a newer set of them that was downloaded. */
export class FontSet {
  private opened: Promise<OpenSet> | undefined;
  private characters: Promise<Set<string>> | undefined;

  constructor(private readonly shipped = join(app.folder('resources'), 'fonts')) {}

  /** Throws when the program has come without its fonts. */
  async readBundledManifest(): Promise<BundledFontManifest> {
    return (await this.open()).manifest;
  }

  /** Every face once. */
  async specs(): Promise<FontSpec[]> {
    const { fonts } = await this.readBundledManifest();
    const specs = fonts.flatMap(({ fontId, weights }) =>
      weights.map(({ weight, style = 'normal' }) => ({ fontId, weight, style })),
    );
    return [...new Map(specs.map((spec) => [Object.values(spec).join(), spec])).values()];
  }

  /** The file of a weight, whatever its style. */
  async find(fontId: string, weight: number): Promise<string | undefined> {
    const { folder, manifest } = await this.open();
    const font = manifest.fonts.find((one) => one.fontId === fontId);
    const face = font?.weights.find((one) => one.weight === weight);
    return face && join(folder, face.file);
  }

  /** The characters that every font of the set can write. */
  loadSubsetCharSet(): Promise<Set<string>> {
    this.characters ??= readFile(join(this.shipped, 'subset-chars.txt'), 'utf8').then(
      (text) => new Set(text),
    );
    this.characters.catch(() => {
      this.characters = undefined;
    });
    return this.characters;
  }

  /** The code points that the shipped file of a font knows; nothing for a font that does not ship. */
  async findCodePoints(fontId: string): Promise<Set<number> | undefined> {
    const { folder, manifest } = await this.open();
    const face = manifest.fonts.find((one) => one.fontId === fontId)?.weights[0];
    if (!face) return undefined;
    const { default: fontkit } = await import('@pdf-lib/fontkit');
    return new Set(fontkit.create(await readFile(join(folder, face.file))).characterSet);
  }

  /** What is missing or damaged, in words; empty when all is well. */
  async findDamage(): Promise<string[]> {
    const { folder, manifest } = await this.open();
    const damage: string[] = [];
    for (const { file, sha256 } of manifest.fonts.flatMap(({ weights }) => weights)) {
      const found = await digestOf(join(folder, file)).catch(() => undefined);
      if (!found) damage.push(`missing bundled file: ${file}`);
      else if (found !== sha256) damage.push(`checksum mismatch: ${file}`);
    }
    return damage;
  }

  /** Downloads the set whose manifest lies at `address` when it is newer than the shipped one. */
  async update(address: string): Promise<boolean> {
    const response = await request(address, { within: FONT_DOWNLOAD_MS });
    if (!response.ok) return false;
    const manifest = fontManifest.parse(await response.json());
    if (!isNewer(manifest, await readManifest(this.shipped))) return false;
    const source = address.replace(/\/manifest\.json$/i, '');
    // The new set takes the old one's place as a whole, so that files of two sets never mix.
    await replaceFolder(this.downloaded, async (folder) => {
      const files = new Map(
        manifest.fonts.flatMap(({ weights }) => weights.map((face) => [face.file, face])),
      );
      for (const { file, sha256 } of files.values()) {
        const target = resolveInside(folder, file);
        if (!target)
          throw new FontCatalogError('DOWNLOAD_FAILED', `The font set names a file outside: ${file}`);
        await download(`${source}/${file}`, target, file);
        if ((await digestOf(target)) !== sha256) {
          throw new FontCatalogError('DOWNLOAD_FAILED', `checksum mismatch: ${file}`);
        }
      }
      await writeJsonAtomic(join(folder, 'manifest.json'), manifest);
    });
    this.opened = undefined;
    return true;
  }

  private get downloaded(): string {
    return join(getUserFontsDir(), 'bundled-override');
  }

  private open(): Promise<OpenSet> {
    this.opened ??= this.choose();
    this.opened.catch(() => {
      this.opened = undefined;
    });
    return this.opened;
  }

  private async choose(): Promise<OpenSet> {
    const shipped = { folder: this.shipped, manifest: await readManifest(this.shipped) };
    const downloaded = await readManifest(this.downloaded).catch(() => undefined);
    // An update of the program may have brought a set that is newer than the one downloaded before.
    const isBetter = downloaded && isNewer(downloaded, shipped.manifest);
    return isBetter ? { folder: this.downloaded, manifest: downloaded } : shipped;
  }
}

async function readManifest(folder: string): Promise<BundledFontManifest> {
  return fontManifest.parse(JSON.parse(await readFile(join(folder, 'manifest.json'), 'utf8')));
}

function isNewer(one: BundledFontManifest, other: BundledFontManifest): boolean {
  return one.version > other.version || one.generatedAt > other.generatedAt;
}

async function download(address: string, target: string, name: string): Promise<void> {
  const response = await request(address, { within: FONT_DOWNLOAD_MS });
  if (!response.ok) {
    throw new FontCatalogError('DOWNLOAD_FAILED', `Failed to download ${name}: HTTP ${response.status}`);
  }
  await saveBody(response, target);
}

async function digestOf(file: string): Promise<string> {
  return createHash('sha256')
    .update(await readFile(file))
    .digest('hex');
}
