/*
 * Builds the agent tool that collects posts from social platforms. The schemas fix what a request
 * and its answer look like, and the two exported types are derived from them, so that the function
 * passed in as `download` is checked against the same shape. That function does all the work; the
 * code here adds the id, the description and the need for approval.
 */
import { z } from 'zod';
import { COLLECT_MODES } from '../../common/collectors';
import { type AgentTool, defineTool, type ToolContext } from '../../platform/agents';
import { serviceConfig } from '../service-config';
import { TOOL_IDS } from './toolIds';

const text = z.string().optional();
const texts = z.array(z.string()).optional();

/** Platforms without a row take links alone. */
const MODES = Object.entries(COLLECT_MODES)
  .map(([platform, modes]) => `${platform}: ${modes.join(' | ')}`)
  .concat('channels, kuaishou: links')
  .join('; ');

/**
 * The one list serves all platforms, so nearly every field is optional, and which of them a mode
 * needs is not checked here. `mode` is a plain string too: the permitted values stand in its
 * description for the model to read, but the schema does not enforce them.
 */
const inputSchema = z.object({
  platform: z.enum(['xhs', 'douyin', 'channels', 'kuaishou', 'bilibili']),
  mode: z.string().describe(MODES),
  projectId: z.string().min(1),
  linksText: text,
  userId: text,
  secUserId: text,
  profileUrl: text,
  keyword: text,
  searchFilters: z.record(z.string(), z.string()).optional(),
  albumId: text,
  albumUrl: text,
  mixId: text,
  mixUrl: text,
  awemeUrl: text,
  webRid: text,
  liveUrl: text,
  favoriteId: text,
  collectsId: text,
  bvid: text,
  noteIds: texts,
  awemeIds: texts,
  exportIds: texts,
  photoIds: texts,
  limit: z.number().int().min(1).max(100).default(20),
});

const outputSchema = z.object({
  success: z.boolean(),
  downloaded: z.array(z.object({ id: z.string(), title: z.string(), paths: z.array(z.string()) })),
  failed: z.array(z.object({ id: z.string(), error: z.string() })),
  skipped: z.number(),
  exportPath: text,
});

/**
 * The output side of the schema, after defaults: `limit` is a number here even when the call left
 * it out, namely 20.
 */
export type SocialDownloadRequest = z.output<typeof inputSchema>;
export type SocialDownloadResult = z.output<typeof outputSchema>;

/** `download` collects the posts and puts them into the project; what it throws becomes the failure of the call. */
export function createSocialDownloadTool(
  download: (request: SocialDownloadRequest, context: ToolContext) => Promise<SocialDownloadResult>,
): AgentTool<SocialDownloadRequest, SocialDownloadResult> {
  // Read once, when the tool is created: a later change of the setting does not reach the
  // description.
  const { linkParserBaseUrl } = serviceConfig();
  // The user approves the call, and so should see where the links go.
  const parser = linkParserBaseUrl && `（${new URL(linkParserBaseUrl).host}）`;
  return defineTool({
    id: TOOL_IDS.socialDownload,
    description: `社媒采集：下载小红书、抖音、快手、B 站或微信视频号作品到当前项目 assets。小红书/抖音/快手/B 站需 browser-control；视频号通过分享链接解析${parser}。`,
    requireApproval: true,
    inputSchema,
    outputSchema,
    execute: download,
  });
}
