/**
 * Types the progress of two canvas jobs, sharing and the export of assets, where `phase` tells the
 * variants apart: test it before reading `message`, `fileName` or `zipPath`, which only some of
 * them have.
 */
export type CanvasShareProgress = { shareId?: string; current: number; total: number } & (
  | {
      phase: 'scanning' | 'uploading_assets' | 'uploading_cover' | 'uploading_canvas' | 'submitting' | 'done';
    }
  | { phase: 'error'; message: string }
);

/** Counts files. */
export type AssetExportProgress = { current: number; total: number } & (
  | { phase: 'preparing' }
  | {
      phase: 'copying';
      /** Its place in the archive. */
      fileName: string;
    }
  | { phase: 'done'; zipPath: string; exportedCount: number; skippedCount: number }
  | { phase: 'error'; message: string }
);

/** Each goes to the window that asked. */
export interface CanvasEvents {
  'canvas:exportAssetsProgress': AssetExportProgress;
  'canvasShare:onProgress': CanvasShareProgress;
}
