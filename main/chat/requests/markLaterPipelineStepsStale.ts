/*
 * Turns the finished steps after the first two stale and sums up the pipeline for the caller.
 * Reading and writing happen under one project lock, so no other holder of that lock can change
 * the record in between.
 */
import type { ProjectRecord } from '../../../common/project';
import { readNormalizedProject, withProjectLock, writeProjectJson } from '../../projects';

/** Topic and research outlive a revert. */
const PIPELINE_STEPS_KEPT_ON_REVERT = 2;

interface Step {
  id: string;
  status: string;
}

/** Marks what later steps have made as made from something that is gone, and answers how the pipeline stands. */
export function markLaterPipelineStepsStale(projectId: string) {
  return withProjectLock(projectId, async () => {
    const project = await readNormalizedProject(projectId);
    const steps = project.pipeline as Step[];
    // With done, done, done, skipped, only the third step turns stale and becomes the current one;
    // skipped steps stay as they are.
    const isStale = (step: Step, at: number) => at >= PIPELINE_STEPS_KEPT_ON_REVERT && step.status === 'done';
    const first = steps.find(isStale);
    if (!first) return summarizePipelineProgress(project);
    const changed: ProjectRecord = {
      ...project,
      pipeline: steps.map((step, at) => (isStale(step, at) ? { ...step, status: 'stale' } : step)),
      currentStep: first.id,
      status: project.status === 'completed' ? 'idle' : project.status,
      updatedAt: new Date().toISOString(),
    };
    await writeProjectJson(changed);
    return summarizePipelineProgress(changed);
  });
}

export function summarizePipelineProgress({ currentStep, status, pipeline }: ProjectRecord) {
  const steps = pipeline as Step[];
  // Stale steps do not count as ended: done, done, stale, skipped gives 3 of 4, so 75.
  const ended = steps.filter((step) => step.status === 'done' || step.status === 'skipped').length;
  const progress = steps.length > 0 ? Math.round((100 * ended) / steps.length) : 0;
  return { currentStep, totalSteps: steps.length, status, progress, steps };
}
