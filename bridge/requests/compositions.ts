import type {
  EffectPack,
  EffectPackCategory,
  FilmState,
  FontCatalogEntry,
  FontSpec,
  GlyphCheckResult,
  ZeravuraruLintResult,
} from '../../common/compositions';
import type { IpcFlat, IpcResult } from '../envelope';

/** The composition of a project, or of one of its episodes. */
interface Workspace {
  projectId: string;
  episodeId?: string;
}

interface RenderWish extends Workspace {
  fps?: number;
  /** "draft", "standard" or "high". */
  quality?: string;
  /** "mp4", "webm", "mov" or "png-sequence". */
  format?: string;
}

export interface CompositionRequests {
  /** Answers when the film is there; `size` in bytes. */
  'zeravuraru:render': {
    ask: RenderWish;
    answer: IpcResult<{ output: string; duration: number; size: number }>;
  };
  'zeravuraru:cancel': { ask: unknown; answer: IpcResult<{ cancelled: true }> };
  'zeravuraru:lint': { ask: Workspace; answer: IpcResult<ZeravuraruLintResult> };
  /** How near the film is, and what would change it. */
  'zeravuraru:filmState': { ask: Workspace; answer: IpcResult<FilmState> };
  'zeravuraru:enqueueRender': { ask: RenderWish; answer: IpcResult<{ taskId: string }> };
  'zeravuraru:studio:open': { ask: Workspace; answer: IpcResult<{ port: number }> };
  'zeravuraru:studio:close': { ask: Workspace; answer: IpcResult<{ closed: true }> };

  /** What the hosted catalogs offer, as last seen; "sync" fails when they cannot be read now. */
  'fontCatalog:list': { ask: undefined; answer: IpcFlat<{ entries: FontCatalogEntry[] }> };
  'fontCatalog:sync': { ask: undefined; answer: IpcFlat<{ count: number }> };
  'fontCatalog:materialize': {
    ask: { projectId: string; fonts: FontSpec[] };
    answer: IpcFlat<{ cssPath: string; fontFiles: string[] }>;
  };
  /** Answers the folder of the font with all its characters. */
  'fontCatalog:downloadFull': { ask: { fontId: string }; answer: IpcFlat<{ localPath: string }> };
  /** Which fonts captions have, as agents are told. */
  'fontCatalog:getStyleMatrix': { ask: undefined; answer: IpcFlat<{ markdown: string }> };
  'fontCatalog:checkGlyphs': {
    ask: { text: string; fontId?: string };
    answer: IpcFlat<{ result: GlyphCheckResult }>;
  };
  'effectPackCatalog:list': {
    ask: { category?: EffectPackCategory } | undefined;
    answer: IpcFlat<{ entries: EffectPack[] }>;
  };
  'effectPackCatalog:sync': { ask: undefined; answer: IpcFlat<{ count: number }> };
  'effectPackCatalog:getBySlug': { ask: { slug: string }; answer: IpcFlat<{ entry: EffectPack | null }> };
}
