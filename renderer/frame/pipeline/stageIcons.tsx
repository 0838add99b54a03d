/*
 * Gives the stages of a pipeline their icons: a step's status picks its icon from one table and
 * also names its CSS class, so shape and styling follow the same value.
 */
import {
  Check,
  CircleDashed,
  CircleDot,
  Clock,
  Eye,
  EyeOff,
  Film,
  type LucideIcon,
  Minus,
  Pause,
  Pencil,
  X,
} from 'lucide-react';
import type { PipelineStepStatus } from '../../stores';

/**
 * As a Record over the status type, a new status without an icon fails to compile.
 */
const STATUS_ICONS: Record<PipelineStepStatus, LucideIcon> = {
  pending: CircleDashed,
  running: CircleDot,
  done: Check,
  error: X,
  skipped: Minus,
  stale: Clock,
  awaiting_approval: Pause,
};

export function StageStatusIcon({ status, size = 16 }: { status: PipelineStepStatus; size?: number }) {
  const Icon = STATUS_ICONS[status];
  return <Icon size={size} className={`stage-status stage-status--${status}`} />;
}

export const RenderFilmIcon = () => <Film size={16} />;
export const EditStageIcon = () => <Pencil size={16} />;

/** Whether something is to be seen. */
export function EyeIcon({ open }: { open: boolean }) {
  return open ? <Eye size={16} /> : <EyeOff size={16} />;
}
