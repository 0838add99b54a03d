/*
 * Tells which backend edits a project, which needs a backend leaves open and after which errors
 * another may step in. The functions keep no state and work only on what they are given.
 */
import { DEFAULT_EDITING_BACKEND } from '../project';

export const EDITING_BACKENDS = [DEFAULT_EDITING_BACKEND, 'davinci-resolve'] as const;
export type EditingBackendId = (typeof EDITING_BACKENDS)[number];

/** Failures after which another backend may take over. */
export const FALLBACK_ELIGIBLE_BACKEND_ERRORS = [
  'backend-unavailable',
  'backend-misconfigured',
  'unsupported-capability',
] as const;

/**
 * Codes are compared exactly; one that is not in the list allows no change of backend.
 */
export function isFallbackEligibleBackendError(code: string): boolean {
  return FALLBACK_ELIGIBLE_BACKEND_ERRORS.some((eligible) => eligible === code);
}

interface EditedProject {
  id?: string;
  slug?: string;
  editingBackend?: { default?: string };
}

export function toEditingBackendProjectRef(project: EditedProject) {
  // An empty id counts as missing, so the slug takes its place.
  const projectId = project.id || project.slug;
  if (!projectId) throw new Error('Project id or slug is required');
  return { projectId, editingBackend: project.editingBackend };
}

export function getProjectDefaultEditingBackend(project: Pick<EditedProject, 'editingBackend'>): string {
  return project.editingBackend?.default || DEFAULT_EDITING_BACKEND;
}

export function listUnsupportedCapabilities(
  needs: string[],
  backend: { supports: readonly string[] },
): string[] {
  // Order and duplicates of the needs remain; an empty list means that the backend can do it all.
  return needs.filter((need) => !backend.supports.includes(need));
}
