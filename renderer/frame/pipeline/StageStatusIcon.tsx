/*
 * Turns the status of a step into an icon whose class carries that status for the style sheet.
 */
import { Check, CircleDashed, CircleDot, Clock, type LucideIcon, Minus, Pause, X } from 'lucide-react';
import type { PipelineStepStatus } from '../../stores';

/**
 * The Record makes a status without an icon a type error.
 */
const ICONS: Record<PipelineStepStatus, LucideIcon> = {
  pending: CircleDashed,
  running: CircleDot,
  done: Check,
  error: X,
  skipped: Minus,
  stale: Clock,
  awaiting_approval: Pause,
};

export function StageStatusIcon({ status, size = 16 }: { status: PipelineStepStatus; size?: number }) {
  const Icon = ICONS[status];
  return <Icon size={size} className={`stage-status stage-status--${status}`} />;
}
