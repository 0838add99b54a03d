import type { ProjectDraft } from './ProjectDraft';

/** Every step shows the draft and reports what the user changes; it never moves on by itself. */
export interface StepProps {
  draft: ProjectDraft;
  change: (changes: Partial<ProjectDraft>) => void;
}
