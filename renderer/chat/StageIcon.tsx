/*
 * Draws a fixed lucide icon for a stage id, with CircleHelp where the lookup in the table gives
 * nothing.
 */
import {
  CircleHelp,
  FileText,
  Folder,
  Image,
  LayoutGrid,
  type LucideIcon,
  Palette,
  Search,
  SquarePlay,
  TextQuote,
  Upload,
} from 'lucide-react';
import { ownValue } from '../../common/json';

const ICONS: Readonly<Record<string, LucideIcon>> = {
  canvas: Palette,
  legacy: Folder,
  research: Search,
  script: FileText,
  storyboard: LayoutGrid,
  'assets-prompts': TextQuote,
  assets: Image,
  'video-synthesis': SquarePlay,
  publish: Upload,
};

/** The sign of a stage, and of the agent who works it. */
export function StageIcon({ stageId, size = 16 }: { stageId: string; size?: number }) {
  // The ids come as plain strings, so the types do not warn of an id without an icon: it shows as
  // CircleHelp.
  const Icon = ownValue(ICONS, stageId) ?? CircleHelp;
  return <Icon size={size} aria-hidden />;
}
