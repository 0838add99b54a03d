/*
 * Maps the id of a stage to a picture and draws it at the wanted size, 16 unless told otherwise.
 * The icon is hidden from screen readers, so the words must stand beside it.
 */
import {
  ArrowUpFromLine,
  CircleQuestionMark,
  Clapperboard,
  FileText,
  Folder,
  Image,
  LayoutGrid,
  type LucideIcon,
  Palette,
  Search,
  SquarePlay,
  WandSparkles,
} from 'lucide-react';
import { ownValue } from '../../common/json';

const ICONS: Record<string, LucideIcon> = {
  canvas: Palette,
  legacy: Folder,
  topic: Clapperboard,
  research: Search,
  script: FileText,
  storyboard: LayoutGrid,
  'assets-prompts': WandSparkles,
  assets: Image,
  'video-synthesis': SquarePlay,
  publish: ArrowUpFromLine,
};

/** The sign of a stage and of the agent that works on it. */
export function StageIcon({ stageId, size = 16 }: { stageId: string; size?: number }) {
  // An id without an entry gets the question mark.
  const Icon = ownValue(ICONS, stageId) ?? CircleQuestionMark;
  return <Icon size={size} aria-hidden />;
}
