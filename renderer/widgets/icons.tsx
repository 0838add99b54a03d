/*
 * Fixes size and stroke of the icons once, so that screens use them by meaning and pass no look of
 * their own. `sized` turns a Lucide icon into a component without props; the two that change with
 * their state are written out by hand. The constants are made while the module loads, which works
 * because `sized` is a hoisted function declaration.
 */
import {
  Bell,
  BookOpen,
  Bot,
  Box,
  Cable,
  Check,
  ChevronDown,
  ChevronLeft,
  ChevronRight,
  Clock,
  CloudDownload,
  Database,
  Folder,
  Globe,
  Grid3x3,
  Info,
  Link,
  type LucideIcon,
  type LucideProps,
  Maximize,
  MessagesSquare,
  Mic,
  Minimize,
  Monitor,
  Palette,
  Play,
  Plug,
  RefreshCw,
  RotateCw,
  Search,
  Settings,
  Shield,
  Shuffle,
  Terminal,
  Trash2,
  TriangleAlert,
  UserRound,
  Wrench,
  X,
} from 'lucide-react';

// The signs of the settings, the account, the memory and the libraries. Each has one meaning and one size.

// Sections and their cards
export const PaletteIcon = sized(Palette, 16);
export const GlobeIcon = sized(Globe, 16);
export const CableIcon = sized(Cable, 16);
export const PlugIcon = sized(Plug, 16);
export const ConversationsIcon = sized(MessagesSquare, 16);
export const LinkIcon = sized(Link, 16);
export const ModelsIcon = sized(Box, 16);
export const SearchIcon = sized(Search, 16);
export const MicIcon = sized(Mic, 16);
export const FolderIcon = sized(Folder, 16);
export const MonitorIcon = sized(Monitor, 16);
export const BellIcon = sized(Bell, 16);
export const ShieldIcon = sized(Shield, 16);
export const InfoIcon = sized(Info, 16);
export const GearIcon = sized(Settings, 16);
export const BotIcon = sized(Bot, 16);

// Actions
export const ShuffleIcon = sized(Shuffle, 16);
export const BookIcon = sized(BookOpen, 16);
export const RefreshIcon = sized(RefreshCw, 16);
export const TrashIcon = sized(Trash2, 16);
export const CloudDownloadIcon = sized(CloudDownload, 16);
export const MaximizeIcon = sized(Maximize, 16);
export const MinimizeIcon = sized(Minimize, 16);
export const PlayIcon = sized(Play, 16);
/**
 * The very same component under a second name, so a change to `PlayIcon` shows in both.
 */
export const PreviewPlayIcon = PlayIcon;

// States
export const TickIcon = sized(Check, 16);
export const CloseIcon = sized(X, 16);
export const ClockIcon = sized(Clock, 16);
export const WarningIcon = sized(TriangleAlert, 16);
/**
 * Carets are drawn at 12, smaller than the other signs made here.
 */
export const CaretDownIcon = sized(ChevronDown, 12);
export const CaretRightIcon = sized(ChevronRight, 12);

// The account page: with plain line ends
const PLAIN = { strokeLinecap: 'butt', strokeLinejoin: 'miter' } as const;
/**
 * `PLAIN` is a `const` and, unlike `sized`, has to stand above its first use. Its `as const` keeps
 * 'butt' and 'miter' as literal types, which the props of an icon ask for.
 */
export const AccountRefreshIcon = sized(RotateCw, 16, PLAIN);
export const AccountBackIcon = sized(ChevronLeft, 16, PLAIN);
export const AccountCheckIcon = sized(Check, 16, PLAIN);
export const AccountCrossIcon = sized(X, 16, PLAIN);
export const AccountClockIcon = sized(Clock, 16, PLAIN);
export const AccountSearchIcon = sized(Search, 16, PLAIN);

// The memory page: thin
const THIN = { strokeWidth: 1.5 };
export const DatabaseIcon = sized(Database, 16, THIN);
export const UserIcon = sized(UserRound, 16, THIN);
export const TableGridIcon = sized(Grid3x3, 16, THIN);
export const ScheduleClockIcon = sized(Clock, 16, THIN);
export const SyncIcon = sized(RefreshCw, 16, THIN);
export const FolderOutlineIcon = sized(Folder, 16, THIN);
export const TerminalIcon = sized(Terminal, 16, THIN);
export const DismissIcon = sized(X, 16, THIN);
/**
 * A solid triangle in the colour of the text around it, where `PlayIcon` is an outline.
 */
export const RunTriangleIcon = sized(Play, 16, { fill: 'currentColor', stroke: 'none' });

/** Points right, and down while its section is open. */
export function ExpandChevronIcon({ expanded }: { expanded: boolean }) {
  // The right chevron itself is turned by 90 degrees, not swapped for another icon, so the
  // transition can show the movement.
  const transform = expanded ? 'rotate(90deg)' : undefined;
  return <ChevronRight size={14} {...THIN} style={{ transform, transition: 'transform 150ms' }} />;
}

/**
 * Hidden from screen readers unless the caller passes `hidden={false}`.
 */
export function WrenchIcon({ hidden = true }: { hidden?: boolean }) {
  return <Wrench size={12} {...THIN} aria-hidden={hidden} />;
}

/**
 * Call it at module level only: each call makes a new component type, and one made during a render
 * would be mounted afresh every time. `look` is spread after `size`, so a size in it would win.
 * The component ignores whatever props it is given, a `className` too.
 */
function sized(Icon: LucideIcon, size: number, look?: LucideProps) {
  return () => <Icon size={size} {...look} />;
}
