/*
 * Gives each project type the icon that stands for it; the `Record` makes a type without an icon a
 * compile error.
 */
import {
  BookOpenText,
  Clapperboard,
  Copy,
  FileVideo,
  type LucideIcon,
  Megaphone,
  MessageSquareText,
  Newspaper,
} from 'lucide-react';
import type { ProjectType } from '../../common/project';

export const PROJECT_TYPE_ICONS: Record<ProjectType, LucideIcon> = {
  general: FileVideo,
  'talking-head': MessageSquareText,
  'info-feed': Newspaper,
  'viral-replicate': Copy,
  'short-drama': Clapperboard,
  science: BookOpenText,
  tvc: Megaphone,
};
