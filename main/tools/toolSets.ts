import type { AgentTool, ToolMap } from '../../platform/agents';
import { inProjectOfRun } from './context/inProjectOfRun';
import type { PlanMarkdownPrimitive } from './files/replaceArtifact';
import { TOOL_IDS, type ToolId } from './toolIds';

// Which agent holds which tools. A tool's file says what it does; this one who may do it.

const BASE = [TOOL_IDS.speechToText, TOOL_IDS.readVisualSpec] as const;
const SOUNDS = [TOOL_IDS.searchSfx, TOOL_IDS.applyCatalogSfx, TOOL_IDS.generateSfx] as const;
const WORKFLOWS = [TOOL_IDS.dispatchWorkflow, TOOL_IDS.cancelWorkflow, TOOL_IDS.queryWorkflows] as const;
const BROKEN_JSON = [TOOL_IDS.repairJsonFile, TOOL_IDS.readJsonErrorContext] as const;

/** Without these the video editor cannot do what its instructions say. */
export const VIDEO_EDITOR_REQUIRED_TOOLS = [
  TOOL_IDS.editingBackendExecute,
  TOOL_IDS.zeravuraruEdit,
  TOOL_IDS.zeravuraruLint,
  TOOL_IDS.zeravuraruRender,
  TOOL_IDS.materializeProjectFonts,
  TOOL_IDS.patchZeravuraruTimeline,
  TOOL_IDS.applyEffectPack,
  TOOL_IDS.analyzeAudioBeats,
  TOOL_IDS.ffmpeg,
  TOOL_IDS.getAudioDuration,
] as const;

export const TOOL_SETS = {
  orchestrator: [
    ...BASE,
    ...SOUNDS,
    ...WORKFLOWS,
    ...BROKEN_JSON,
    TOOL_IDS.confirmCreativeChoices,
    TOOL_IDS.confirmShortDramaAdaptation,
    TOOL_IDS.writeFile,
    TOOL_IDS.readFile,
    TOOL_IDS.editFile,
    TOOL_IDS.patchCanvasJson,
    TOOL_IDS.writeCanvasJson,
    TOOL_IDS.validateCanvasIntegrity,
    TOOL_IDS.patchVisualSpec,
    TOOL_IDS.patchVudeziBrief,
    TOOL_IDS.materializeProjectFonts,
    TOOL_IDS.generatePpt,
    TOOL_IDS.socialDownload,
  ],
  researcher: [...BASE, TOOL_IDS.webSearch, TOOL_IDS.webFetch, TOOL_IDS.socialDownload],
  // It also writes the series bible and the cards of cast and places.
  'viral-writer': [...BASE, TOOL_IDS.writeFile, TOOL_IDS.editFile],
  'storyboard-master': BASE,
  // It also writes the prompts into the cards of cast and places.
  'prompt-master': [...BASE, TOOL_IDS.editFile],
  'text-generator': BASE,
  'asset-graph-builder': [
    ...BASE,
    ...SOUNDS,
    ...BROKEN_JSON,
    TOOL_IDS.writeCanvasJson,
    TOOL_IDS.patchCanvasJson,
    TOOL_IDS.readFile,
  ],
  'asset-generator': [
    ...BASE,
    ...SOUNDS,
    TOOL_IDS.generateImage,
    TOOL_IDS.generateVideo,
    TOOL_IDS.generateAudio,
    TOOL_IDS.patchCanvasJson,
    TOOL_IDS.readFile,
  ],
  'video-editor': [
    ...BASE,
    ...VIDEO_EDITOR_REQUIRED_TOOLS,
    TOOL_IDS.zeravuraruStudio,
    TOOL_IDS.zeravurarusCli,
    TOOL_IDS.pdfToImages,
    TOOL_IDS.snapTimesToBeats,
  ],
} satisfies Record<string, readonly ToolId[]>;

export type RosterAgentId = keyof typeof TOOL_SETS;

/** What the user pays for by the piece. */
const PAID_MEDIA: readonly ToolId[] = [
  TOOL_IDS.generateImage,
  TOOL_IDS.generateVideo,
  TOOL_IDS.generateAudio,
];

/** Whether an agent orders pictures, films or speech: only the user may set it to work. */
export function ordersPaidMedia(agentId: string): boolean {
  return holdsOneOf(agentId, PAID_MEDIA);
}

/** Whether an agent can start workflows: as a step of one it could start the next, without end. */
export function startsWorkflows(agentId: string): boolean {
  return holdsOneOf(agentId, [TOOL_IDS.dispatchWorkflow]);
}

function holdsOneOf(agentId: string, tools: readonly ToolId[]): boolean {
  const held: readonly ToolId[] = Object.hasOwn(TOOL_SETS, agentId)
    ? TOOL_SETS[agentId as RosterAgentId]
    : [];
  return held.some((id) => tools.includes(id));
}

/** The planning agents, each with the one file that it may commit. */
export const COMMITTED_PRIMITIVES: Partial<Record<RosterAgentId, PlanMarkdownPrimitive>> = {
  researcher: 'researcher',
  'viral-writer': 'viralWriter',
  'storyboard-master': 'storyboardMaster',
  'prompt-master': 'promptMaster',
};

/** Every tool that some agent holds: what is missing from the program's table does not compile. */
export type HeldToolId = (typeof TOOL_SETS)[RosterAgentId][number];

export function selectTools(agentId: RosterAgentId, tools: Record<HeldToolId, AgentTool>): ToolMap {
  return Object.fromEntries(TOOL_SETS[agentId].map((id) => [id, inProjectOfRun(tools[id])]));
}
