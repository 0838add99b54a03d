import { useTranslation } from '../language';
import { getProjectRunBadgeKind, useProjectRunStateStore } from '../stores';
import { StatusDot } from './StatusDot';
import './ProjectRunBadge.css';

/** What the agents do for a project: a dot, with the number of waiting requests beside it. */
export function ProjectRunBadge({ projectId, compact = false }: { projectId: string; compact?: boolean }) {
  const { t } = useTranslation();
  const state = useProjectRunStateStore(({ statesByProjectId }) => statesByProjectId[projectId]);
  const kind = getProjectRunBadgeKind(state);
  if (!state || !kind) return null;
  const label = t(`projects.runBadge.${kind}`);
  return (
    <span className="run-badge" role="img" aria-label={label} title={label}>
      <StatusDot look={kind} />
      {!compact && label}
      {kind === 'queued' && state.queueLength > 1 && <span>{state.queueLength}</span>}
    </span>
  );
}
