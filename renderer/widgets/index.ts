export { Button, IconButton } from './Button';
export { DeleteDialog } from './DeleteDialog';
export { Dialog } from './Dialog';
export { Checkbox, Field, FieldGroup, Input, Switch, TextArea } from './Field';
export * from './icons';
export { joinClassNames } from './joinClassNames';
export { ContextMenu, Menu, type MenuEntry } from './Menu';
export { ModelCombobox, modelTagLabel } from './ModelCombobox';
export {
  type AspectBucket,
  classifyAspectBucket,
  layoutMasonry,
  type MasonryCell,
} from './masonry';
export { offerDownload } from './offerDownload';
export { useDocumentHidden, usePrefersReducedMotion } from './pageConditions';
export * from './players';
export { PROJECT_TYPE_ICONS } from './projectTypeIcons';
export { Select } from './Select';
export { StaticWaveform } from './StaticWaveform';
export { Badge, EmptyState, Notice, Spinner, type Tone, UnsavedMark } from './Status';
export { Tabs } from './Tabs';
export { TextField } from './TextField';
export { Toasts } from './Toasts';
export { Tooltip, Tooltips } from './Tooltip';
export { TypewriterPlaceholder } from './TypewriterPlaceholder';
export { tintColor } from './tintColor';
export { useExpiry } from './useExpiry';
export { useIsMounted } from './useIsMounted';
export { useObjectUrl } from './useObjectUrl';
export { useToastStore } from './useToastStore';
