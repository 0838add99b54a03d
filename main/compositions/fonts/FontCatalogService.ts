import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { FontCatalogEntry, FontSpec, GlyphCheckResult } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import type { Database } from '../../../platform/database';
import {
  makeFolder,
  readRegularText,
  readTextIfThere,
  withKeyedLock,
  writeFileAtomic,
} from '../../../platform/files';
import { getAnonSupabaseClient } from '../../account';
import { getProjectsDir } from '../../folders';
import { assertSafeProjectId, resolveInWorkspace } from '../../projects';
import { hostedFailure } from '../../remote';
import { embedFont } from './embedFont';
import { FontCatalogError } from './FontCatalogError';
import { type BundledFont, FontSet } from './FontSet';
import { FONT_CATALOG, FontTable, readFontRow } from './FontTable';
import { fontFaceRule, mergeFontFaces, workspaceFontFileName } from './fontFaces';
import { placeFont } from './placeFont';
import { downloadFullFont, findFullFont, isFullFontInstalled } from './userFonts';

const STYLESHEET = 'font-face.css';

export interface WorkspaceFontsCheck {
  /** Every face that ships with the program. */
  expected: FontSpec[];
  /** Those without a file. */
  missing: FontSpec[];
  /** Nothing is declared. */
  needsCssRegen: boolean;
}

export interface WorkspaceFontsReadiness extends Pick<WorkspaceFontsCheck, 'expected' | 'missing'> {
  ok: boolean;
  /** What was copied. */
  materialized: FontSpec[];
  error?: string;
}

/** The fonts that captions may use, and their way into a workspace. */
export class FontCatalogService {
  private readonly table: FontTable;
  private readonly bundled: FontSet;
  private readonly projectsDir: string | undefined;

  /** The folders are the usual ones unless they are named. */
  constructor({
    db,
    projectsDir,
    bundledFontsDir,
  }: {
    db: Database;
    projectsDir?: string;
    bundledFontsDir?: string;
  }) {
    this.table = new FontTable(db);
    this.bundled = new FontSet(bundledFontsDir);
    this.projectsDir = projectsDir;
  }

  /** Makes the table of the catalog where it is missing. */
  async init(): Promise<void> {
    this.table.init();
  }

  /** The hosted catalog as last seen, else the fonts that ship with the program. */
  async listCatalog(): Promise<FontCatalogEntry[]> {
    const known = this.table.list();
    const entries = known.length > 0 ? known : (await this.bundled.readBundledManifest()).fonts.map(entryOf);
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
    const font = (await this.bundled.readBundledManifest()).fonts.find((one) => one.fontId === fontId);
    return font && entryOf(font);
  }

  /** The file to use for a weight: the full font where it was downloaded. */
  async resolveFontFile(fontId: string, weight: number): Promise<string> {
    const file = (await findFullFont(fontId, weight)) ?? (await this.bundled.find(fontId, weight));
    if (!file) throw new FontCatalogError('NOT_FOUND', `Font file not found for ${fontId} weight ${weight}`);
    return file;
  }

  /** Which characters of a text the shipped fonts lack, and of the chosen one also those that it alone lacks. */
  async checkMissingGlyphs(text: string, fontId?: string): Promise<GlyphCheckResult> {
    const covered = await this.bundled.loadSubsetCharSet();
    const own = fontId ? await this.bundled.findCodePoints(fontId) : undefined;
    const isCovered = (sign: string) => covered.has(sign) && (own?.has(sign.codePointAt(0)!) ?? true);
    const missing = [...new Set(text)].filter((sign) => sign.trim() && !isCovered(sign));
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

  /** Copies the hosted catalog; answers its length. Throws when it cannot be read: the last copy stays. */
  async syncFromSupabase(): Promise<number> {
    const { data, error } = await getAnonSupabaseClient().read<Record<string, unknown>>('font_catalog', {
      select: FONT_CATALOG.columns.join(','),
      where: [['enabled', 'is', true]],
      order: ['sort_order'],
    });
    if (error || !data) throw hostedFailure(error ?? { message: 'The font catalog cannot be read' });
    const entries = data.map(readFontRow);
    this.table.replaceCache(entries);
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
      const cssPath = resolveInWorkspace(dirname(folder), folder, STYLESHEET);
      await makeFolder(folder);
      const files = new Map<string, string>();
      const rules = new Set<string>();
      for (const spec of specs) {
        const entry = await this.getEntryByFontId(spec.fontId);
        if (!entry) throw new FontCatalogError('NOT_FOUND', `Unknown font_id: ${spec.fontId}`);
        const source = await this.resolveFontFile(spec.fontId, spec.weight);
        files.set(join(folder, workspaceFontFileName(spec)), source);
        rules.add(fontFaceRule(entry.familyName, spec));
      }
      // A stylesheet that is there but cannot be read is not written over.
      const css = (await readTextIfThere(cssPath)) ?? '';
      const hasFile = (name: string) => existsSync(join(folder, name));
      // Before the files: once all of them are there, nobody checks again that they are declared.
      await writeFileAtomic(cssPath, mergeFontFaces(css, [...rules], hasFile));
      for (const [target, source] of files) await placeFont(source, target);
      return { cssPath, fontFiles: [...files.keys()] };
    });
  }

  /** Declares fonts that lie in the stylesheet itself and hold no more than the characters of a text. What cannot be had is left out. */
  async embedFonts(specs: readonly FontSpec[], text: string): Promise<string> {
    const rules = specs.map(async (spec) => {
      const entry = await this.getEntryByFontId(spec.fontId);
      const source = await embedFont(await this.resolveFontFile(spec.fontId, spec.weight), text);
      return fontFaceRule(entry?.familyName ?? spec.fontId, spec, source);
    });
    const settled = await Promise.allSettled(rules);
    return settled.flatMap((rule) => (rule.status === 'fulfilled' ? rule.value : [])).join('\n');
  }

  async materializeProjectFonts(
    projectId: string,
    specs: readonly FontSpec[],
  ): Promise<{ cssPath: string; fontFiles: string[] }> {
    return this.materializeFontsToDir(join(this.folderOf(projectId), 'fonts'), specs);
  }

  /** Puts the fonts that some work needs into its workspace. */
  async prepareProjectFonts(
    workspace: string,
    specs: readonly FontSpec[] = [],
  ): Promise<{ cssPath: string; fontFiles: string[] } | undefined> {
    return specs.length > 0 ? this.materializeFontsToDir(join(workspace, 'fonts'), specs) : undefined;
  }

  /** What a workspace lacks of the shipped fonts. */
  async findMissingWorkspaceFontFiles(workspace: string): Promise<WorkspaceFontsCheck> {
    if (!existsSync(workspace)) throw new FontCatalogError('NOT_FOUND', `Workspace not found: ${workspace}`);
    const folder = join(workspace, 'fonts');
    const expected = await this.bundled.specs();
    const missing = expected.filter((spec) => !existsSync(join(folder, workspaceFontFileName(spec))));
    const css = await readRegularText(join(folder, STYLESHEET)).catch(() => '');
    return { expected, missing, needsCssRegen: !css.trim() };
  }

  async findMissingProjectFontFiles(projectId: string): Promise<WorkspaceFontsCheck> {
    return this.findMissingWorkspaceFontFiles(this.existingFolderOf(projectId));
  }

  async ensureProjectFontsReady(projectId: string): Promise<WorkspaceFontsReadiness> {
    try {
      return await this.ensureWorkspaceFontsReady(this.existingFolderOf(projectId));
    } catch (error) {
      return notReady(error);
    }
  }

  /** Gives a workspace the shipped fonts that it lacks. Never fails: what went wrong is in the answer. */
  async ensureWorkspaceFontsReady(workspace: string): Promise<WorkspaceFontsReadiness> {
    try {
      const { expected, missing, needsCssRegen } = await this.findMissingWorkspaceFontFiles(workspace);
      if (missing.length === 0 && !needsCssRegen) {
        return { ok: true, expected, missing: [], materialized: [] };
      }
      await this.materializeFontsToDir(join(workspace, 'fonts'), expected);
      const materialized = missing.length > 0 ? missing : expected;
      return { ok: true, expected, missing: [], materialized };
    } catch (error) {
      return notReady(error);
    }
  }

  private folderOf(projectId: string): string {
    assertSafeProjectId(projectId);
    return join(this.projectsDir ?? getProjectsDir(), projectId);
  }

  private existingFolderOf(projectId: string): string {
    const folder = this.folderOf(projectId);
    if (!existsSync(folder)) throw new FontCatalogError('NOT_FOUND', `Project not found: ${projectId}`);
    return folder;
  }
}

function notReady(error: unknown): WorkspaceFontsReadiness {
  return { ok: false, expected: [], missing: [], materialized: [], error: messageOf(error) };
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
