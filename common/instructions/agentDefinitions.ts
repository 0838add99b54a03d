import assetGenerator from '../../resources/instructions/agents/asset-generator.md';
import assetGraphBuilder from '../../resources/instructions/agents/asset-graph-builder.md';
import imageReversePrompt from '../../resources/instructions/agents/image-reverse-prompt.md';
import orchestrator from '../../resources/instructions/agents/orchestrator.md';
import promptMaster from '../../resources/instructions/agents/prompt-master.md';
import researcher from '../../resources/instructions/agents/researcher.md';
import storyboardMaster from '../../resources/instructions/agents/storyboard-master.md';
import textGenerator from '../../resources/instructions/agents/text-generator.md';
import videoEditor from '../../resources/instructions/agents/video-editor.md';
import videoVudeziBatch from '../../resources/instructions/agents/video-vudezi-batch.md';
import videoVudeziBrief from '../../resources/instructions/agents/video-vudezi-brief.md';
import videoVudeziSynthesis from '../../resources/instructions/agents/video-vudezi-synthesis.md';
import viralWriter from '../../resources/instructions/agents/viral-writer.md';
import { DELEGATION_OUTPUT_FORMAT_SECTION, renderStoryboardShotFieldReference } from '../storyboard';
import { translate, type UiLanguage } from '../text';
import { VISUAL_STYLES } from '../visualSpec';
import { composeAgentInstructions, type RunKind, selectForKinds } from './sections';

export interface AgentDefinition {
  id: AgentDefinitionId;
  name: string;
  /** The whole text: an agent's own part and the sections that it shares with others. */
  defaultInstructions: string;
}

/** The nine agents, in the order in which the settings list them. */
const AGENT_TEXTS = [
  ['orchestrator', 'Orchestrator', orchestrator],
  ['researcher', 'Researcher', researcher],
  ['viral-writer', 'Viral Writer', viralWriter],
  ['storyboard-master', 'Storyboard Master', storyboardMaster],
  ['asset-graph-builder', 'Asset Graph Builder', assetGraphBuilder],
  ['asset-generator', 'Asset Generator', assetGenerator],
  ['video-editor', 'Video Editor', videoEditor],
  ['text-generator', 'Text Generator', textGenerator],
  ['prompt-master', 'Prompt Master', promptMaster],
] as const;

/** For direct calls of a model, which has no tools and no project: the shared sections would only mislead it. */
const DIRECT_TEXTS = [
  ['video-vudezi-batch', 'Video Vudezi Batch Analysis', videoVudeziBatch],
  ['video-vudezi-synthesis', 'Video Vudezi Report Synthesis', videoVudeziSynthesis],
  ['video-vudezi-brief', 'Video Vudezi Brief Synthesis', videoVudeziBrief],
  ['image-reverse-prompt', 'Image Reverse Prompt', imageReversePrompt],
] as const;

export type AgentDefinitionId = (typeof AGENT_TEXTS | typeof DIRECT_TEXTS)[number][0];

/** What the texts take from the program, as "{{name}}"; a name with dots is a text that the user sees. */
const PLACEHOLDERS: Record<string, string> = {
  delegationOutputFormat: DELEGATION_OUTPUT_FORMAT_SECTION,
  shotFields: renderStoryboardShotFieldReference(),
  visualStyles: VISUAL_STYLES.join('、'),
};

export const AGENT_DEFINITIONS: readonly AgentDefinition[] = [
  ...AGENT_TEXTS.map(([id, name]) => ({ id, name, defaultInstructions: getAgentInstructions(id) })),
  ...DIRECT_TEXTS.map(([id, name, text]) => ({ id, name, defaultInstructions: fillIn(text.trim()) })),
];

/** The text of an agent for a run: what is for other kinds of project would be paid for with every call. */
export function getAgentInstructions(
  id: (typeof AGENT_TEXTS)[number][0],
  kinds?: ReadonlySet<RunKind>,
  language?: UiLanguage,
): string {
  const text = AGENT_TEXTS.find(([agentId]) => agentId === id)?.[2] ?? '';
  return `${fillIn(selectForKinds(text.trim(), kinds), language)}\n\n${composeAgentInstructions(id, kinds)}`;
}

function fillIn(text: string, language: UiLanguage = 'zh'): string {
  return text.replace(
    /{{([\w.]+)}}/g,
    (placeholder, name) => PLACEHOLDERS[name] ?? translate(language, name, placeholder),
  );
}

/** The definition with exactly this id. */
export function getAgentDefinition(id: AgentDefinitionId): AgentDefinition;
export function getAgentDefinition(id: string): AgentDefinition | undefined;
export function getAgentDefinition(id: string): AgentDefinition | undefined {
  return AGENT_DEFINITIONS.find((definition) => definition.id === id);
}
