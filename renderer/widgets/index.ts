export { Button, IconButton } from './Button';
export { CentredPage } from './CentredPage';
export { CopyText } from './CopyText';
export { DeleteDialog } from './DeleteDialog';
export { Dialog } from './Dialog';
export { Checkbox, Field, FieldGroup, Input, Switch, TextArea } from './Field';
export { GiphyCard } from './GiphyCard';
export * from './icons';
export { isEditableTarget } from './isEditableTarget';
export { joinClassNames } from './joinClassNames';
export { ContextMenu, Menu, type MenuEntry } from './Menu';
export { ModelCombobox, modelTagLabel } from './ModelCombobox';
export { MarkdownView, type MarkdownViewProps } from './markdown/MarkdownView';
export { useTurn } from './markdown/useTurn';
export {
  type AspectBucket,
  classifyAspectBucket,
  layoutMasonry,
  type MasonryCell,
} from './masonry';
export { mediaPageUrl, noteMediaVersions, useMediaPageUrl } from './mediaAddress';
export { NodeShimmer } from './NodeShimmer';
export { offerDownload } from './offerDownload';
export { PexelsCard, type PexelsItem, pexelsAuthor } from './PexelsCard';
export { ProgressBar } from './ProgressBar';
export { useDocumentHidden, usePrefersReducedMotion } from './pageConditions';
export * from './players';
export { PROJECT_TYPE_ICONS } from './projectTypeIcons';
export { RowsInSight } from './RowsInSight';
export { SearchField } from './SearchField';
export { Select } from './Select';
export { StaticWaveform } from './StaticWaveform';
export { Badge, Dot, EmptyState, Notice, Spinner, type Tone, UnsavedMark } from './Status';
export { Steps } from './Steps';
export type { StockImportStatus } from './StockCard';
export { Tabs } from './Tabs';
export { TextField } from './TextField';
export { Thumbnail } from './Thumbnail';
export { Toasts } from './Toasts';
export { type NoticeTone, ToneIcon } from './ToneIcon';
export { Tooltip, Tooltips } from './Tooltip';
export { TypewriterPlaceholder } from './TypewriterPlaceholder';
export { tintColor } from './tintColor';
export { UnsavedDialog } from './UnsavedDialog';
export { useCopied } from './useCopied';
export { useEscape } from './useEscape';
export { useExpiry } from './useExpiry';
export { useIsMounted } from './useIsMounted';
export { useObjectUrl } from './useObjectUrl';
export { useToastStore } from './useToastStore';
export { type GridShape, type ListShape, layoutVirtualGrid, layoutVirtualList } from './virtualGrid';
export * from './webMedia';
