import type { PipelineProgress } from '../requests/projects';

export interface ProjectEvents {
  /** After a talk was taken back: later steps may have become stale. */
  'pipeline:onProgress': { type: 'progress'; step: string; data: PipelineProgress };
}
