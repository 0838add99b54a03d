/*
 * Describes the download of Xiaohongshu notes to the agent and hands each approved call to a
 * function supplied by the creator of the tool. The schemas define both the checks at run time and
 * the types of that function, so a changed field has to be changed here alone.
 */
import { z } from 'zod';
import { COLLECT_MODES } from '../../common/collectors';
import { type AgentTool, defineTool, type ToolContext } from '../../platform/agents';
import { TOOL_IDS } from './toolIds';

const text = z.string().optional();

/**
 * Besides the mode and the project every source field is optional, so the schema does not tie a
 * mode to the field it needs; that choice is left to `download`.
 */
const inputSchema = z.object({
  mode: z.enum(COLLECT_MODES.xhs),
  projectId: z.string().min(1),
  linksText: text,
  userId: text,
  profileUrl: text,
  keyword: text,
  albumId: text,
  albumUrl: text,
  searchFilters: z.record(z.string(), z.string()).optional(),
  noteIds: z.array(z.string()).optional(),
  limit: z.number().int().min(1).max(100).default(20),
});

const outputSchema = z.object({
  success: z.boolean(),
  downloaded: z.array(
    z.object({ noteId: z.string().optional(), title: z.string(), paths: z.array(z.string()) }),
  ),
  failed: z.array(z.object({ noteId: z.string().optional(), error: z.string() })),
  skipped: z.number(),
});

/**
 * This is the type after parsing, so `limit` is always a number here: a call without it arrives
 * with 20.
 */
export type XhsDownloadRequest = z.output<typeof inputSchema>;
type XhsDownloadResult = z.output<typeof outputSchema>;

/** `download` puts the notes into the project; what it throws becomes the failure of the call. */
export function createXhsDownloadTool(
  download: (request: XhsDownloadRequest, context: ToolContext) => Promise<XhsDownloadResult>,
): AgentTool<XhsDownloadRequest, XhsDownloadResult> {
  return defineTool({
    id: TOOL_IDS.xhsDownload,
    description:
      '下载小红书笔记图片/视频到当前项目 assets 目录。需要 browser-control 扩展已连接且 Chrome 已登录小红书。',
    requireApproval: true,
    inputSchema,
    outputSchema,
    execute: download,
  });
}
