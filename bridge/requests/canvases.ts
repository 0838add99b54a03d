import type { CanvasNode } from '../../common/canvas';
import type { IpcFlat } from '../envelope';

export interface AssetExportRequest {
  projectId: string;
  projectTitle: string;
  outputDirectory: string;
  nodes: Pick<CanvasNode, 'id' | 'type' | 'parentId' | 'data'>[];
  /** For the files of nodes that are in no group. */
  ungroupedFolderName?: string;
}

export interface AssetExport {
  zipPath: string;
  exportedCount: number;
  /** Files that are gone, cannot be read or belong to another project. */
  skippedCount: number;
}

export interface CanvasRequests {
  /** Without a single file the error is "NO_ASSETS" or, when none of them could be read, "NO_EXPORTABLE_ASSETS". */
  'canvas:exportAssets': { ask: AssetExportRequest; answer: IpcFlat<AssetExport> };
}
