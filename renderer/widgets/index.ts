export { Button, type ButtonProps, IconButton } from './Button';
export { Dialog } from './Dialog';
export { Checkbox, Field, Input, Switch, TextArea } from './Field';
export { joinClassNames } from './joinClassNames';
export { ContextMenu, Menu, type MenuEntry } from './Menu';
export { ModelCombobox } from './ModelCombobox';
export {
  type AspectBucket,
  classifyAspectBucket,
  layoutMasonry,
  type MasonryCell,
} from './masonry';
export * from './players';
export { PROJECT_TYPE_ICONS } from './projectTypeIcons';
export { Select, type SelectOption } from './Select';
export { StaticWaveform } from './StaticWaveform';
export { Badge, EmptyState, Notice, Spinner, type Tone } from './Status';
export { Tabs } from './Tabs';
export { Toasts } from './Toasts';
export { Tooltip, Tooltips } from './Tooltip';
export { TypewriterPlaceholder } from './TypewriterPlaceholder';
export { tintColor } from './tintColor';
export { useToastStore } from './useToastStore';
