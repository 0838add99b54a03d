/*
 * Puts together the options with which a workflow step runs its agent: a step limit, tools and
 * system messages. The project's context comes first among the messages, followed by guidance that
 * depends on the agent's id and, for a researcher with a connected browser, the browsing rules.
 * Nothing is kept between calls, so each step sees the project and the tool servers as they are
 * then.
 */
import { ownValue } from '../../../common/json';
import type { InputMessage, RunOptions, ToolMap } from '../../../platform/agents';
import { buildProjectContextPrompt, type ProjectContextFields } from '../../instructions';
import { describePersona } from '../../personas';
import { getProjectDir, readVisualSpec } from '../../projects';
import { listMcpAgentTools, openServerTools } from '../../toolServers';
import { TOOL_IDS } from '../../tools';
import { BROWSER_RESEARCH_RULES, canBrowse } from './browserResearch';

const RESEARCH_GUIDANCE = `## Research Guidance

Use every tool proactively, and the browser MCP tools (navigate, get_web_content, click_element, fill_input, screenshot), when connected, to visit particular platforms.

Output a structured research report with sections for the conclusions, the key findings, the pains of the audience, the competitors and the sources, each named in the user's language.`;

const EDITING_TOOLS = `## Zeravuraru 媒体工具

- 探测元数据和时长：用 \`ffmpeg\` 工具的 "analyze" 操作；只需要音频时长时用 \`get_audio_duration\`。
- 其他 \`ffmpeg\` 操作（trim、concat、speed 等）：先加载 \`ffmpeg-skill\` 技能，参数见其 references/actions.md。
- 合成：\`zeravuraru_edit\`、\`zeravuraru_render\`、\`zeravuraru_studio\`。
- PDF 幻灯片：\`pdf_to_images\`。
- 项目文件：用工作区工具，路径相对于项目根目录，并带上项目 id。
- FFmpeg 程序由应用自行解析，无需安装或指定路径。`;

const GUIDANCE: Record<string, string> = { researcher: RESEARCH_GUIDANCE, 'video-editor': EDITING_TOOLS };

/** Of the program's tools, what every step gets beside those of its agent. */
const SHARED_TOOLS = [TOOL_IDS.speechToText, TOOL_IDS.readVisualSpec];

interface StreamOptions {
  maxSteps: number;
  toolsets: { shared: ToolMap };
  serverTools: RunOptions['serverTools'];
  systemMessages: InputMessage[];
}

/** With what a workflow step asks its agent. */
export async function buildStreamOptions(
  agentId: string,
  maxSteps: number,
  projectId: string,
  fields: ProjectContextFields,
  tools: ToolMap,
): Promise<StreamOptions> {
  // An id that `tools` lacks yields an empty list, which flatMap drops, so no undefined tool gets
  // in. The double brackets keep each id and tool together as one pair.
  const shared = Object.fromEntries(SHARED_TOOLS.flatMap((id) => (tools[id] ? [[id, tools[id]]] : [])));
  const { projectType, aspectRatio, tvcBrief } = fields;
  const seed = { projectType, aspectRatio, tvcTone: tvcBrief?.tone };
  // `fields` is spread first so that the values below it win. A visual spec that cannot be read is
  // left out and does not fail the step.
  const context = buildProjectContextPrompt({
    ...fields,
    projectId,
    projectRootDir: getProjectDir(projectId),
    personaContext: describePersona(),
    isOneStep: true,
    visualSpec: await readVisualSpec(projectId, seed).catch(() => undefined),
  });
  // The empty list vanishes in `flat()` below: `video-editor` gets two messages, an agent without
  // an entry one.
  const guidance = ownValue<string>(GUIDANCE, agentId) ?? [];
  // For other agents the tool servers are not even asked.
  const isBrowsing = agentId === 'researcher' && canBrowse(await listMcpAgentTools());
  return {
    maxSteps,
    toolsets: { shared },
    // A function, so building the options opens no server tools yet.
    serverTools: () => openServerTools(agentId),
    systemMessages: [context, guidance, isBrowsing ? BROWSER_RESEARCH_RULES : []]
      .flat()
      .map((content) => ({ role: 'system', content })),
  };
}
