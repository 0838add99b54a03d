import editingStep from '../../resources/instructions/editing-step.md';

export * from './agentDefinitions';
export * from './mergeInstructions';
export {
  composeAgentInstructions,
  FOREIGN_TEXTS_RULE,
  type RunKind,
  SKILLS_AND_PROJECT_FILES_SECTION,
  SUBTITLE_FONT_SECTION,
} from './sections';

/** What the video editor is told when it runs as the step "zeravuraru-edit" of a workflow. */
export const ZERAVURARU_EDIT_STEP_PROMPT = editingStep.trim();
