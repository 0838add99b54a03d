import type { AssetType, ProjectAsset } from '../../common/assets';
import type {
  DirectoryEntry,
  DirectoryTreeNode,
  MarkdownDocumentList,
  NamedPlace,
  ProjectFile,
} from '../../common/project';
import type { IpcResult } from '../envelope';

/** A file of a project, relative to the folder of the episode or to its own; without a project an absolute path. */
type FileOf = ProjectFile | { path: string; projectId?: undefined };

/** A name alone finds the first file of that name; a listed asset's `path`, or its episode, says which one is meant. */
interface AssetOf {
  projectId: string;
  fileName: string;
  path?: string;
  episodeId?: string;
}

/** Something of a project that needs one of its files. Nodes, people and places have names. */
export interface AssetUse {
  kind: 'film' | 'article' | 'node' | 'character' | 'place';
  name?: string;
}

/** Paths in answers are absolute unless said otherwise. */
export interface FileRequests {
  'file:save': {
    ask: FileOf & {
      content?: string;
      /**
       * Of a canvas.json: what the window last read or wrote, "" when there was no file. What others have changed since
       * then is merged in; the answer holds the text that was written if it is another one.
       */
      base?: string;
      /** Copies this file instead, into the folder of `path`. */
      sourcePath?: string;
      /** The user picks the folder. There, as with a copy, what lies under the name is kept. */
      promptForDirectory?: boolean;
    };
    answer: IpcResult<{ path: string; content?: string }>;
  };
  'file:open': {
    ask: FileOf & {
      /** Shows it in the system's file manager. */
      reveal?: boolean;
      /** Only tells the absolute path. */
      resolveOnly?: boolean;
    };
    answer: IpcResult<{ path: string; content: string }>;
  };
  /** With `remove` the file is deleted first. Never fails. */
  'file:exists': { ask: FileOf & { remove?: boolean }; answer: IpcResult<{ exists: boolean }> };
  /** Of a project: its exports, or with `recursive` everything. */
  'file:readDir': {
    ask: (NamedPlace | { path: string; projectId?: undefined }) & { recursive?: boolean };
    answer: IpcResult<{ entries: DirectoryEntry[] }>;
  };
  'file:readDirTree': {
    ask: { path?: string; projectId?: string };
    answer: IpcResult<{ tree: DirectoryTreeNode[]; rootPath: string }>;
  };
  'file:listMarkdownDocuments': { ask: { projectId: string }; answer: IpcResult<MarkdownDocumentList> };
  'file:pickDirectory': { ask: undefined; answer: IpcResult<{ path: string }> };
  'file:readFileAsBase64': {
    ask: { filePath: string };
    answer: IpcResult<{ base64: string; mimeType: string; filename: string }>;
  };
  'file:getAssetServerUrl': { ask: undefined; answer: IpcResult<{ baseUrl: string; appDir: string }> };
  'file:rename': {
    ask: { path: string; newName: string; projectId?: string };
    answer: IpcResult<{ path: string; newPath: string }>;
  };
  'file:delete': { ask: { path: string; projectId?: string }; answer: IpcResult<{ deleted: true }> };
  'file:move': {
    ask: { sourcePath: string; targetDirPath?: string; projectId?: string };
    answer: IpcResult<{ path: string; newPath: string }>;
  };
  'file:readFile': { ask: FileOf; answer: IpcResult<{ content: string; path: string }> };
  'file:resolvePath': { ask: { path: string; projectId?: string }; answer: IpcResult<{ path: string }> };

  /** Newest first. */
  'asset:list': {
    ask: { projectId: string; type?: AssetType | 'all'; episodeId?: string };
    answer: IpcResult<ProjectAsset[]>;
  };
  'asset:preview': { ask: AssetOf; answer: IpcResult<ProjectAsset> };
  /** What would lack this file. */
  'asset:findUses': { ask: { projectId: string; path: string }; answer: IpcResult<AssetUse[]> };
  'asset:delete': { ask: AssetOf; answer: IpcResult<{ fileName: string }> };
  'asset:upload': {
    ask: {
      projectId: string;
      fileName: string;
      data?: Uint8Array | ArrayBuffer;
      /** A local file the user picked. */
      sourcePath?: string;
      episodeId?: string;
    };
    answer: IpcResult<ProjectAsset>;
  };
}
