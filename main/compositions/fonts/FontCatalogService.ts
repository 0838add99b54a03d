import { existsSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FontCatalogEntry, FontSpec, GlyphCheckResult } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import type { Database } from '../../../platform/database';
import { readTextIfThere, withKeyedLock, writeFileAtomic } from '../../../platform/files';
import { getAnonSupabaseClient } from '../../account';
import { assertSafeProjectId, getProjectDir } from '../../projects';
import { FontCatalogError } from './FontCatalogError';
import { type BundledFont, FontSet } from './FontSet';
import { FONT_COLUMNS, FontTable, readFontRow } from './FontTable';
import { fontFaceRule, mergeFontFaces, workspaceFontFileName } from './fontFaces';
import { placeFont } from './placeFont';
import { downloadFullFont, findFullFont, isFullFontInstalled } from './userFonts';

const STYLESHEET = 'font-face.css';

export interface WorkspaceFontsReadiness {
  ok: boolean;
  /** Every face that ships with the program. */
  expected: FontSpec[];
  missing: FontSpec[];
  /** What was copied. */
  materialized: FontSpec[];
  error?: string;
}

/** The fonts that captions may use, and their way into a workspace. */
export class FontCatalogService {
  private readonly table: FontTable;

  constructor(
    database: Database,
    private readonly bundled = new FontSet(),
  ) {
    this.table = new FontTable(database);
  }

  /** The hosted catalog as last seen, else the fonts that ship with the program. */
  async listCatalog(): Promise<FontCatalogEntry[]> {
    const known = this.table.list();
    const entries = known.length > 0 ? known : (await this.bundled.manifest()).fonts.map(entryOf);
    return Promise.all(
      entries.map(async (entry) => ({
        ...entry,
        fullFontInstalled: await isFullFontInstalled(entry.fontId),
      })),
    );
  }

  async getEntryByFontId(fontId: string): Promise<FontCatalogEntry | undefined> {
    const known = this.table.find(fontId);
    if (known) return known;
    const font = (await this.bundled.manifest()).fonts.find((one) => one.fontId === fontId);
    return font && entryOf(font);
  }

  /** The file to use for a weight: the full font where it was downloaded. */
  async resolveFontFile(fontId: string, weight: number): Promise<string> {
    const file = (await findFullFont(fontId, weight)) ?? (await this.bundled.find(fontId, weight));
    if (!file) throw new FontCatalogError('NOT_FOUND', `Font file not found for ${fontId} weight ${weight}`);
    return file;
  }

  /** Which characters of a text the shipped fonts lack. */
  async checkMissingGlyphs(text: string, fontId?: string): Promise<GlyphCheckResult> {
    const covered = await this.bundled.coveredCharacters();
    const missing = [...new Set(text)].filter((sign) => sign.trim() && !covered.has(sign));
    const fullFontInstalled = fontId ? await isFullFontInstalled(fontId) : false;
    const needsFullFont = missing.length > 0 && !fullFontInstalled;
    return { missing, needsFullFont, fullFontInstalled, subsetOnly: needsFullFont };
  }

  /** Fetches a font with all its characters; answers its folder. */
  async downloadFullFont(fontId: string): Promise<string> {
    const entry = await this.getEntryByFontId(fontId);
    const address = this.table.fullFontAddress(fontId) ?? entry?.fullFontOssUrl;
    if (!address) throw new FontCatalogError('NOT_FOUND', `No full font package for ${fontId}`);
    const folder = await downloadFullFont(fontId, address, entry?.weights[0]?.weight ?? 400);
    this.table.setFullFontFolder(fontId, folder);
    return folder;
  }

  /** Copies the hosted catalog; answers its length, 0 when it cannot be read. */
  async syncFromSupabase(): Promise<number> {
    const { data, error } = await getAnonSupabaseClient().read<Record<string, unknown>>('font_catalog', {
      select: [...FONT_COLUMNS, 'created_at', 'updated_at'].join(','),
      where: [['enabled', 'is', true]],
      order: ['sort_order'],
    });
    if (error) {
      console.warn('[FontCatalogService] Supabase sync failed:', error.message);
      return 0;
    }
    const entries = (data ?? []).map(readFontRow);
    this.table.replaceAll(entries);
    return entries.length;
  }

  /** Fetches a newer set of the shipped fonts where the environment names one. Never fails. */
  async syncRemoteBundledManifest(): Promise<boolean> {
    const address = process.env.FONT_MANIFEST_OVERRIDE_URL?.trim();
    if (!address) return false;
    return this.bundled.update(address).catch((error) => {
      console.warn('[FontCatalogService] Remote manifest sync failed:', error.message);
      return false;
    });
  }

  async validateBundledFonts(): Promise<{ ok: boolean; errors: string[] }> {
    const errors = await this.bundled.findDamage().catch((error) => [error.message]);
    return { ok: errors.length === 0, errors };
  }

  getBundledCatalogFontSpecs(): Promise<FontSpec[]> {
    return this.bundled.specs();
  }

  /** Puts fonts into a folder and declares them in its font-face.css, beside those declared before. */
  materializeFontsToDir(
    folder: string,
    specs: readonly FontSpec[],
  ): Promise<{ cssPath: string; fontFiles: string[] }> {
    return withKeyedLock(`fonts:${folder}`, async () => {
      await mkdir(folder, { recursive: true });
      const files = new Map<string, string>();
      const rules = new Set<string>();
      for (const spec of specs) {
        const entry = await this.getEntryByFontId(spec.fontId);
        if (!entry) throw new FontCatalogError('NOT_FOUND', `Unknown font_id: ${spec.fontId}`);
        const source = await this.resolveFontFile(spec.fontId, spec.weight);
        files.set(join(folder, workspaceFontFileName(spec)), source);
        rules.add(fontFaceRule(entry.familyName, spec));
      }
      const cssPath = join(folder, STYLESHEET);
      // A stylesheet that is there but cannot be read is not written over.
      const css = (await readTextIfThere(cssPath)) ?? '';
      const hasFile = (name: string) => existsSync(join(folder, name));
      // Before the files: once all of them are there, nobody checks again that they are declared.
      await writeFileAtomic(cssPath, mergeFontFaces(css, [...rules], hasFile));
      for (const [target, source] of files) await placeFont(source, target);
      return { cssPath, fontFiles: [...files.keys()] };
    });
  }

  async materializeProjectFonts(
    projectId: string,
    specs: readonly FontSpec[],
  ): Promise<{ cssPath: string; fontFiles: string[] }> {
    assertSafeProjectId(projectId);
    return this.materializeFontsToDir(join(getProjectDir(projectId), 'fonts'), specs);
  }

  async ensureProjectFontsReady(projectId: string): Promise<WorkspaceFontsReadiness> {
    try {
      assertSafeProjectId(projectId);
      return await this.ensureWorkspaceFontsReady(getProjectDir(projectId));
    } catch (error) {
      return notReady(messageOf(error));
    }
  }

  /** Gives a workspace the shipped fonts that it lacks. Never fails: what went wrong is in the answer. */
  async ensureWorkspaceFontsReady(workspace: string): Promise<WorkspaceFontsReadiness> {
    try {
      if (!existsSync(workspace))
        throw new FontCatalogError('NOT_FOUND', `Workspace not found: ${workspace}`);
      const expected = await this.bundled.specs();
      const before = await this.findGaps(workspace, expected);
      if (before.length === 0) return { ok: true, expected, missing: [], materialized: [] };
      await this.materializeFontsToDir(join(workspace, 'fonts'), expected);
      return { ok: true, expected, missing: [], materialized: before };
    } catch (error) {
      return notReady(messageOf(error));
    }
  }

  /** The faces without a file; all of them when nothing declares them. */
  private async findGaps(workspace: string, expected: FontSpec[]): Promise<FontSpec[]> {
    const folder = join(workspace, 'fonts');
    const missing = expected.filter((spec) => !existsSync(join(folder, workspaceFontFileName(spec))));
    if (missing.length > 0) return missing;
    const css = await readFile(join(folder, STYLESHEET), 'utf8').catch(() => '');
    return css.trim() ? [] : expected;
  }
}

function notReady(error: string): WorkspaceFontsReadiness {
  return { ok: false, expected: [], missing: [], materialized: [], error };
}

function entryOf({ fontId, familyName, license, weights }: BundledFont, sortOrder = 0): FontCatalogEntry {
  return {
    id: fontId,
    fontId,
    displayName: familyName,
    familyName,
    category: 'sans',
    sceneTags: [],
    emotionTags: [],
    weights: weights.map(({ weight, style }) => ({ weight, style, bundled: true })),
    defaultSizePx: null,
    defaultColor: null,
    defaultStroke: null,
    defaultAnimation: null,
    license,
    bundled: true,
    fullFontOssUrl: null,
    fullFontInstalled: false,
    enabled: true,
    sortOrder,
  };
}
