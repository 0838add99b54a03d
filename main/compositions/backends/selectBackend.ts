/*
 * Decides which backend serves a project and explains the decision. The project's choice is judged
 * first by registration, then health, then capabilities, and the first obstacle found ends the
 * judging. If that obstacle allows a fallback, the default backend is judged in the same way and
 * takes over only when nothing stands in its way. Otherwise the project's choice stays selected,
 * with the reason beside it, so a selection alone does not mean that the backend can do the work.
 */
import { ownValue } from '../../../common/json';
import {
  type EditingBackendId,
  getProjectDefaultEditingBackend,
  isFallbackEligibleBackendError,
  listUnsupportedCapabilities,
} from '../../../common/pipeline';
import { DEFAULT_EDITING_BACKEND, type ProjectRecord } from '../../../common/project';
import type { EditingBackend, EditingBackendFailure } from './EditingBackend';
import type { EditingCapability } from './editingPlan';
import { resolveBackend } from './resolveBackend';
import { zeravurarusBackend } from './zeravurarusBackend';

type EditingBackends = Readonly<Record<string, EditingBackend>>;

const BACKENDS: Record<EditingBackendId, EditingBackend> = {
  zeravurarus: zeravurarusBackend,
  'davinci-resolve': resolveBackend,
};

export interface BackendSelection {
  /** The project's own choice. */
  requestedBackendId: string;
  /**
   * May name a backend that is unregistered or unhealthy, when no fallback was possible.
   */
  selectedBackendId: string;
  fallbackApplied: boolean;
  /** Why the project's choice does not do, also when nothing better was found. */
  fallbackReason?: EditingBackendFailure;
  /**
   * Filled only when capabilities were compared. If the fallback lacks some too, these are the
   * fallback's gaps and not those of the project's choice.
   */
  unsupportedCapabilities?: string[];
}

export function getEditingBackend(id: string): EditingBackend {
  // Looks at own keys only, so that 'constructor' finds nothing.
  const backend = ownValue(BACKENDS, id);
  if (!backend) throw new Error(`Adapter not registered: ${id}`);
  return backend;
}

/** The backend of the project, or the default one when that is away or cannot do what is needed. */
export function selectBackend(
  project: Pick<ProjectRecord, 'editingBackend'>,
  needs: readonly EditingCapability[],
  backends: EditingBackends = BACKENDS,
): BackendSelection {
  const requested = getProjectDefaultEditingBackend(project);
  const keep = (reason?: EditingBackendFailure, unsupported?: string[]): BackendSelection => ({
    requestedBackendId: requested,
    selectedBackendId: requested,
    fallbackApplied: false,
    ...(reason && { fallbackReason: reason }),
    ...(unsupported && { unsupportedCapabilities: unsupported }),
  });
  const { failure, unsupported } = judge(requested, needs, backends);
  if (!failure || !isFallbackEligibleBackendError(failure.code)) return keep(failure);

  // The default backend has nothing to fall back on but itself.
  if (requested === DEFAULT_EDITING_BACKEND) return keep(failure, unsupported);
  const other = judge(DEFAULT_EDITING_BACKEND, needs, backends);
  // For example, with Resolve away and 'timeline-nle' needed, the project keeps Resolve and the
  // reason names what the default lacks.
  if (other.unsupported) {
    const message = `Fallback backend also lacks: ${other.unsupported.join(', ')}`;
    const reason = { backendId: DEFAULT_EDITING_BACKEND, code: 'unsupported-capability', message } as const;
    return keep(reason, other.unsupported);
  }
  // What remains here is a default that is unregistered or unhealthy, since gaps in its
  // capabilities were answered above.
  if (other.failure) {
    const state = backends[DEFAULT_EDITING_BACKEND] ? 'unhealthy' : 'not registered';
    return keep({ ...failure, message: `${failure.message}; fallback backend ${state}` }, unsupported);
  }
  // The requested id and the reason come from keep; the two lines after it must follow the spread
  // to override its values.
  return {
    ...keep(failure, unsupported),
    selectedBackendId: DEFAULT_EDITING_BACKEND,
    fallbackApplied: true,
  };
}

/** What keeps a backend from doing what is needed. */
function judge(
  backendId: string,
  needs: readonly EditingCapability[],
  backends: EditingBackends,
): { failure?: EditingBackendFailure; unsupported?: string[] } {
  const backend = ownValue(backends, backendId);
  if (!backend) {
    const message = `Backend adapter not registered: ${backendId}`;
    return { failure: { backendId, code: 'backend-unavailable', message } };
  }
  const health = backend.healthCheck();
  if (!health.ok) {
    // Drops the flag, so that the rest of the health answer plus the id makes a failure.
    const { ok: _, ...reason } = health;
    return { failure: { backendId, ...reason } };
  }
  const unsupported = listUnsupportedCapabilities([...needs], backend);
  if (unsupported.length === 0) return {};
  const message = `Backend does not support: ${unsupported.join(', ')}`;
  return { failure: { backendId, code: 'unsupported-capability', message }, unsupported };
}
