import './StatusDot.css';

type StatusDotLook = 'idle' | 'queued' | 'running' | 'done' | 'failed' | 'awaiting';

/** A small light; what it means stands beside it in words. */
export function StatusDot({ look }: { look: StatusDotLook }) {
  return <span className={`status-dot status-dot--${look}`} aria-hidden />;
}
