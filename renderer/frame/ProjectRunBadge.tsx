import { useTranslation } from '../language';
import { getProjectRunBadgeKind, useProjectRunStateStore } from '../stores';
import { StatusDot } from './StatusDot';
import './ProjectRunBadge.css';

/** What the agents do for a project, to lie on its picture: a dot, with the number of waiting requests beside it. */
export function ProjectRunBadge({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  const state = useProjectRunStateStore(({ statesByProjectId }) => statesByProjectId[projectId]);
  const kind = getProjectRunBadgeKind(state);
  if (!state || !kind) return null;
  const label = t(`projects.runBadge.${kind}`);
  return (
    <span className={`run-badge run-badge--${kind}`} role="img" aria-label={label} title={label}>
      {kind === 'awaiting' ? label : <StatusDot look={kind} />}
      {kind === 'queued' && state.queueLength > 1 && <span>{state.queueLength}</span>}
    </span>
  );
}
