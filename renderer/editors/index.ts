export { AssetBrowser } from './assets/AssetBrowser';
export { AssetPickerModal } from './assets/AssetPickerModal';
export { AssetsPage } from './assets/AssetsPage';
export { loadSeriesAnchorAssets } from './assets/loadSeriesAnchorAssets';
export { useAssetBrowser } from './assets/useAssetBrowser';
export { VudeziBriefViewer } from './breakdown/VudeziBriefViewer';
export {
  type EpisodeRooms,
  EpisodeWorkspace,
  type EpisodeWorkspaceState,
} from './documents/EpisodeWorkspace';
export { StageEditor } from './documents/StageEditor';
export { FileEditor } from './files/FileEditor';
export { MarkdownEditor, type MarkdownEditorHandle } from './markdown/MarkdownEditor';
export { NodeIdCopyButton } from './nodeControls/NodeIdCopyButton';
export { ResultDownloadButton } from './nodeControls/ResultDownloadButton';
export { AssetDialog } from './previews/AssetDialog';
export { AssetPreview } from './previews/AssetPreview';
export { AssetThumbnail } from './previews/AssetThumbnail';
export { DocumentPreview } from './previews/DocumentPreview';
export { parseSrt, type SrtEntry } from './previews/parseSrt';
export { VideoPreview } from './previews/VideoPreview';
export { NoPreview, VideoThumbnail } from './previews/VideoThumbnail';
