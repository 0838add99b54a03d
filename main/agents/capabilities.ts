/*
 * Puts together the catalogue of skills, tools and agents for the windows. Tools and agents come
 * from fixed tables, where a tool entry is a group that names the runtime tools behind it. On each
 * call buildCapabilityCatalog leaves out the groups whose service is not set up, gives the others
 * their texts, and adds the skill docs and the agents. The tables themselves are not changed on
 * the way.
 */
import type { AgentCapability, CapabilityCatalog, ToolCapability } from '../../common/skills';
import { WORKSPACE_TOOL_IDS } from '../../platform/agents';
import { translateMain } from '../requests';
import { hasHostedService } from '../service-config';
import { listSkillDocs } from '../skills';
import { findSearchServer, TOOL_IDS, type ToolId } from '../tools';

// What the agents can do, as the windows show it.

const GREY = '#64748b';
/**
 * Takes the delete tool out and keeps the rest under their own keys. The workspace group below
 * spreads what is left, so a file tool added to WORKSPACE_TOOL_IDS appears there without a change
 * here.
 */
const { delete: _never, ...FILE_TOOLS } = WORKSPACE_TOOL_IDS;

/** Name and purpose are in the tables of texts. */
const group = (
  id: string,
  icon: string,
  color: string,
  loadingText: string,
  ...runtimeIds: ToolId[]
): Omit<ToolCapability, 'name' | 'description'> => ({ id, icon, color, loadingText, runtimeIds });

/**
 * The group id is also part of a text key: 'exec_tool' is looked up as skills.tools.exec_tool.name
 * and skills.tools.exec_tool.purpose, so a new group needs both texts. The ids 'web_search_tool'
 * and 'pexels_search_tool' are written out again in buildCapabilityCatalog; rename them in both
 * places, or the filter no longer finds them.
 */
const TOOL_CATALOG = [
  group('web_search_tool', '🌐', '#3b82f6', '正在搜索网络内容...', TOOL_IDS.webSearch),
  group('image_generation_tool', '🖼️', '#22c55e', '正在生成图片...', TOOL_IDS.generateImage),
  group('audio_generation_tool', '🎵', '#f59e0b', '正在生成音频...', TOOL_IDS.generateAudio),
  group('image_modification_tool', '🎨', '#14b8a6', '正在修改图片...', TOOL_IDS.modifyImage),
  group('video_generation_tool', '🎥', '#8b5cf6', '正在生成视频...', TOOL_IDS.generateVideo),
  group('workspace_tool', '📁', GREY, '正在操作文件...', ...Object.values(FILE_TOOLS)),
  group(
    'ffmpeg_tool',
    '🎞️',
    '#14b8a6',
    '正在处理音视频...',
    TOOL_IDS.ffmpeg,
    TOOL_IDS.getAudioDuration,
    TOOL_IDS.analyzeAudioBeats,
    TOOL_IDS.snapTimesToBeats,
  ),
  group('pdf_to_images_tool', '📄', '#14b8a6', '正在转换 PDF...', TOOL_IDS.pdfToImages),
  group('ppt_generation_tool', '📝', '#6366f1', '正在生成演示文稿...', TOOL_IDS.generatePpt),
  group('exec_tool', '⚡', '#f97316', '正在执行命令...', TOOL_IDS.exec),
  group('web_fetch_tool', '📄', '#0ea5e9', '正在抓取网页内容...', TOOL_IDS.webFetch),
  group(
    'pexels_search_tool',
    '📸',
    '#05CC47',
    '正在搜索 Pexels 素材...',
    TOOL_IDS.pexelsSelectPhotos,
    TOOL_IDS.pexelsSelectVideos,
  ),
  group(
    'social_download_tool',
    '📥',
    '#f43f5e',
    '正在采集社媒作品...',
    TOOL_IDS.socialDownload,
    TOOL_IDS.xhsDownload,
  ),
  group('local_asr_tool', '🎙️', '#0d9488', '正在转写音频...', TOOL_IDS.speechToText),
  group(
    'zeravurarus_tool',
    '🎬',
    '#8b5cf6',
    '正在处理视频剪辑...',
    TOOL_IDS.zeravuraruStudio,
    TOOL_IDS.zeravuraruRender,
    TOOL_IDS.zeravuraruEdit,
    TOOL_IDS.zeravuraruLint,
    TOOL_IDS.zeravurarusCli,
    TOOL_IDS.materializeProjectFonts,
    TOOL_IDS.patchZeravuraruTimeline,
    TOOL_IDS.applyEffectPack,
  ),
  group(
    'workflow_orchestration_tool',
    '🔀',
    GREY,
    '正在执行工作流...',
    TOOL_IDS.dispatchWorkflow,
    TOOL_IDS.cancelWorkflow,
    TOOL_IDS.queryWorkflows,
  ),
  group('vudezi_brief_tool', '📋', GREY, '正在处理 vudezi-brief...', TOOL_IDS.patchVudeziBrief),
  group(
    'visual_spec_tool',
    '🎨',
    GREY,
    '正在处理 visual-spec...',
    TOOL_IDS.readVisualSpec,
    TOOL_IDS.patchVisualSpec,
  ),
  group(
    'canvas_json_tool',
    '🗂️',
    GREY,
    '正在处理 canvas.json...',
    TOOL_IDS.repairJsonFile,
    TOOL_IDS.readJsonErrorContext,
    TOOL_IDS.patchCanvasJson,
    TOOL_IDS.writeCanvasJson,
  ),
  group(
    'sfx_catalog_tool',
    '🔊',
    '#a855f7',
    '正在处理音效...',
    TOOL_IDS.generateSfx,
    TOOL_IDS.searchSfx,
    TOOL_IDS.applyCatalogSfx,
  ),
];

const agent = (
  id: string,
  name: string,
  icon: string,
  color: string,
  loadingText: string,
): AgentCapability => ({
  id,
  name,
  icon,
  color,
  loadingText,
});

/**
 * Unlike the tools, agents carry their names right here and are neither translated nor filtered;
 * each catalogue refers to this same array, hence readonly.
 */
export const AGENT_CATALOG: readonly AgentCapability[] = [
  agent('researcher', 'Researcher', '🔎', '#3b82f6', '正在进行研究分析...'),
  agent('script-editing', 'Script Editing', '✍️', '#a855f7', '正在编辑文案...'),
  agent('storyboard-master', 'Storyboard Master', '🎬', '#06b6d4', '正在生成分镜脚本...'),
  agent('deep-writing', 'Deep Writing', '🔪', '#ef4444', '正在深度写作...'),
  agent('viral-writer', 'Viral Writer', '🔥', '#f97316', '正在创作爆款内容...'),
  agent('video-editor', 'Video Editor', '🎬', '#8b5cf6', '正在处理视频剪辑...'),
  agent('react-flow', 'React Flow', '🔗', '#0ea5e9', '正在生成 React Flow 节点...'),
  agent('prompt-master', 'Prompt Master', '🎨', '#8b5cf6', '正在生成提示词...'),
  agent('browser-control', 'Browser Control', '🌐', '#0ea5e9', '正在浏览器中采集数据...'),
  agent('asset-graph-builder', 'Asset Graph Builder', '📊', '#22c55e', '正在构建资产图...'),
  agent('asset-generator', 'Asset Generator', '🖼️', '#22c55e', '正在生成资产...'),
  agent('text-generator', 'Text Generator', '📝', GREY, '正在生成文本...'),
  agent('orchestrator', 'Orchestrator', '🎯', GREY, '正在编排...'),
];

export async function buildCapabilityCatalog(): Promise<CapabilityCatalog> {
  // Each entry is a group id if its service is missing and false if not. With a search server but
  // no hosted service the list is ['pexels_search_tool', false]; the false matches no id and so
  // does no harm.
  const missing = [
    !hasHostedService() && 'pexels_search_tool',
    !(await findSearchServer()) && 'web_search_tool',
  ];
  // The spread makes a new object for each group, so the texts are looked up afresh on each call
  // and nothing is written into TOOL_CATALOG.
  const tools = TOOL_CATALOG.filter(({ id }) => !missing.includes(id)).map((tool) => ({
    ...tool,
    name: translateMain(`skills.tools.${tool.id}.name`),
    description: translateMain(`skills.tools.${tool.id}.purpose`),
  }));
  return { skillDocs: await listSkillDocs(), tools, agents: AGENT_CATALOG };
}
