/*
 * Builds optional pieces of the orchestrator's prompt: rules for agents that the user named, a
 * list of the skills he switched on, and a fixed text for browser research. The two builders
 * return undefined when they have nothing to say, so a caller can leave the section out. They only
 * put text together and keep no state.
 */
import { isSubAgentToolName } from '../../../common/pipeline';
import { TOOL_IDS } from '../../tools';

// What the orchestrator is told beside the project's facts.

/** For a message that names agents: whom to hand the work to, and how far it goes. */
export function buildMentionedAgentsHint(mentioned: readonly string[] = []): string | undefined {
  // An "@" also stands in mail addresses, and before the names of people in a pasted text.
  const agentIds = mentioned.filter((id) => isSubAgentToolName(`agent-${id}`));
  // A text whose "@" words name no known agent gets no hint at all.
  if (agentIds.length === 0) return undefined;
  // Ids keep the spelling they came in, so each block below asks for both the hyphenated and the
  // camel-case form.
  const mentions = (...ids: string[]) => ids.some((id) => agentIds.includes(id));
  const names = agentIds.map((id) => `@${id}`).join(', ');
  // The first two lines hold for every named agent; each block after them appears only if its
  // agent was named. Two named agents give two blocks, in the order written here and not in that
  // of the message.
  return [
    `User explicitly mentioned agents: ${names}. Delegate to the matching agent first.`,
    'If the stage of that agent is already finished, say in the delegation prompt how it is changed: "mode: incremental" for a local change, "mode: full" for a complete rewrite.',
    ...(mentions('viral-writer', 'viralWriter')
      ? [
          'For a script. Scope: regenerate the script only. After viralWriter has produced the single canonical script.md, continue with storyboardMaster.',
          'For a publishing copy (发布稿) or a change to an article, delegate nothing: they are your own work.',
        ]
      : []),
    ...(mentions('asset-graph-builder', 'assetGraphBuilder')
      ? [
          `For a single new picture, voice, sound, film or song, delegate nothing: add its node yourself with ${TOOL_IDS.writeCanvasJson}.`,
          'For everything else. Scope: a structural edit of canvas.json. Delegate to assetGraphBuilder with "mode: incremental" and the user\'s request; do not stop after merely reading the canvas.',
          'The delegation prompt must include the incremental delegation protocol (untouched nodes and edges are preserved) and, for series projects, the episodeId and canvasRelativePath.',
          `For local graph edits after a valid read, assetGraphBuilder uses ${TOOL_IDS.patchCanvasJson} or the append / updateNode modes of ${TOOL_IDS.writeCanvasJson}. Use "mode: full" only for a complete rebuild.`,
        ]
      : []),
    ...(mentions('video-editor', 'videoEditor')
      ? [
          'Scope: video editing (HTML, fonts, captions, render, lint). Delegate to video-editor; do not patch fonts in index.html through the workspace file tools.',
          `video-editor runs ${TOOL_IDS.materializeProjectFonts} before changing a font family and ${TOOL_IDS.zeravuraruLint} before rendering.`,
        ]
      : []),
  ].join('\n');
}

/**
 * Name and description go into the prompt as they are; the id is what the model has to pass to
 * load_skill and skill_read.
 */
interface SkillDoc {
  id: string;
  name: string;
  description: string;
}

/** For the skills that the user switched on. */
export function buildActiveSkillDocsSection(
  activeIds: readonly string[],
  skills: readonly SkillDoc[],
): string | undefined {
  // The order is that of `skills`, not of the ids, and an active id without a matching skill is
  // passed over silently.
  const active = skills.filter(({ id }) => activeIds.includes(id));
  if (active.length === 0) return undefined;
  // Joined with blank lines, so that each skill's heading stands apart from the text before it.
  return [
    '## Active Skill Docs',
    '以下技能已由用户激活，优先于 search_skills 使用；仅在需要其他已安装技能时再搜索。',
    ...active.map(
      ({ id, name, description }) =>
        `### ${name}\n${description}\n→ 优先 load_skill('${id}')；细节用 skill_read('${id}', path)`,
    ),
  ].join('\n\n');
}

/** For a message that only wants something looked up. */
export const SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT = [
  '## Supplemental Browser Research',
  '',
  'The user only needs browser-based platform research, not full video production.',
  '',
  '1. Use the browser MCP: navigate, then get_web_content; use click_element for clicks, not inject_script without a return value.',
  '2. Only reply with the findings.',
  '3. Do not delegate viralWriter or dispatch the full planning pipeline unless the user explicitly asks.',
].join('\n');
