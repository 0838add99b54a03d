/*
 * Reads and patches the visual spec of a project over the bridge. A refused read gives null just
 * like a missing spec, whereas a patch that brings no spec back throws.
 */
import type { VisualSpec, VisualSpecPatch, VisualSpecSource } from '../../common/visual-spec';

export async function readVisualSpec(projectId: string): Promise<VisualSpec | null> {
  const answer = await appBridge.visualSpec.read({ projectId });
  return (answer.success && answer.data) || null;
}

export async function patchVisualSpec(
  projectId: string,
  patch: VisualSpecPatch,
  source: VisualSpecSource = 'user',
): Promise<VisualSpec> {
  const answer = await appBridge.visualSpec.patch({ projectId, patch, source });
  if (answer.success && answer.data) return answer.data;
  throw new Error((!answer.success && answer.error) || 'Failed to patch visual spec');
}
