/*
 * Reads, lists and writes the files of one video composition. A call is resolved to a workspace
 * folder, checked for migration and existence, and then branches by action; read and list return
 * early, so what follows serves write and create alone. Both of these replace the whole file under
 * a lock and answer with a proof of the change. Reading a page, like writing it, records its hash
 * in the context, which the check before a later write relies on. Errors thrown on the way become
 * a refusal with a message.
 */
import { readdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { toSlashes } from '../../common/paths';
import { type AgentTool, defineTool, type ToolContext } from '../../platform/agents';
import { pathIsDirectory, resolveInside } from '../../platform/files';
import { withCompositionLock } from '../compositions';
import { assertCanonicalCompositionMigrated } from '../projects';
import { findComposition } from './context/findComposition';
import { changeTextFile } from './files/changeTextFile';
import { readTextFile } from './files/readTextFile';
import { assertSeenPage, keepSeenPage } from './files/seenPages';
import { filmPageOf } from './previewFilmChange';
import { buildVerifiedFileChangeProof, hashFileIfExists } from './proofs';
import { TOOL_IDS } from './toolIds';

/** Pages with pictures inside are larger than other texts. */
const LARGEST_PAGE = 8 * 1024 * 1024;

export function createZeravuraruEditTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.zeravuraruEdit,
    description:
      '编辑 Zeravuraru 视频项目文件。可以读取/写入 canonical index.html、zeravurarus.json 和设计文档。',
    // Write and create change files and wait for approval; read and list run without it.
    requireApproval: ({ action }) => action === 'write' || action === 'create',
    approvedWith: filmPageOf(TOOL_IDS.zeravuraruEdit),
    inputSchema: z.object({
      projectId: z.string().min(1).describe('项目 slug，对应 ~/.tessaloom/projects/{slug}'),
      episodeId: z.string().optional().describe('seriesMode=multi 分集 ID'),
      action: z.enum(['read', 'write', 'list', 'create']).describe('操作类型'),
      filePath: z.string().optional().describe('项目根目录相对路径，如 index.html'),
      content: z.string().optional().describe('写入文件内容'),
    }),
    async execute(call, context) {
      const refuse = (message: string) => ({ success: false as const, message });
      const { projectId, action, filePath, content } = call;
      try {
        const isRead = action === 'read' || action === 'list';
        const found = await findComposition(call, context, { isRead });
        if (!found) return refuse(`项目不存在: ${projectId}`);
        const { workspaceRoot: root, episodeId } = found;
        // Uses the episode that findComposition settled on, which need not be named in the call.
        await assertCanonicalCompositionMigrated(projectId, episodeId);
        if (!(await pathIsDirectory(root))) return refuse(`项目不存在: ${projectId}`);

        if (action === 'list') {
          const files = (await listWorkspaceFiles(root))
            .map((file) => toSlashes(relative(root, file)))
            .sort();
          return { success: true as const, files, message: `找到 ${files.length} 个文件` };
        }
        if (action === 'read') {
          if (!filePath) return refuse('read 操作需要指定 filePath');
          const file = locate(root, filePath);
          const { text, sha256 } = await readTextFile(file, filePath, LARGEST_PAGE);
          keepSeenPage(context, file, sha256);
          return { success: true as const, content: text, message: `已读取 ${filePath}` };
        }
        // Compares with undefined because an empty text is a valid content, while an empty path is
        // refused.
        if (!filePath || content === undefined) return refuse(`${action} 操作需要指定 filePath 和 content`);
        const file = locate(root, filePath);
        // The rule for pages is applied to the resolved path, not to the spelling in the call.
        // "./index.html" becomes "index.html" and passes; "parts/index.html" and "INDEX.HTML" are
        // refused, as the pattern ignores case but the name must match exactly.
        const name = toSlashes(relative(root, file));
        if (/\.html$/i.test(name) && name !== 'index.html') {
          return refuse('只允许编辑 canonical index.html；legacy 子 HTML 已废弃。');
        }
        // The lock spans the hash, the check, the change and the proof, so another holder of the
        // same lock cannot change the file between these steps.
        const delegationProof = await withCompositionLock(file, () =>
          write(projectId, file, content, context),
        );
        const message = `${action === 'write' ? '已写入' : '已创建'} ${filePath}`;
        return { success: true as const, message, ...(delegationProof && { delegationProof }) };
      } catch (error) {
        return refuse(`操作失败: ${messageOf(error, '未知错误')}`);
      }
    },
  });
}

/**
 * Turns a path outside the workspace into an exception, which execute reports as a refusal.
 * Callers can therefore use the result without checking it.
 */
function locate(root: string, path: string): string {
  const file = resolveInside(root, path);
  if (!file) throw new Error('Path escapes project directory');
  return file;
}

/** Answers the proof of the change; nothing when the file held the same before. */
async function write(projectId: string, file: string, content: string, context: ToolContext) {
  // Must be read before the change. It also decides the operation in the proof: "create" on a file
  // that exists is recorded as "edit", and "write" to a new path as "create".
  const before = await hashFileIfExists(file);
  await assertSeenPage(context, file);
  await changeTextFile(projectId, file, TOOL_IDS.zeravuraruEdit, async () => content);
  // Hashes the file as it now lies on disk, so that the agent's next write is compared with its
  // own last one and needs no new read.
  keepSeenPage(context, file, await hashFileIfExists(file));
  return buildVerifiedFileChangeProof({
    operation: before ? 'edit' : 'create',
    absolutePaths: [file],
    beforeSha256ByPath: { [file]: before },
  });
}

/** Without installed packages and hidden entries. Links are listed, not entered. */
async function listWorkspaceFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const shown = entries.filter(({ name }) => name !== 'node_modules' && !name.startsWith('.'));
  // Folders become promises of lists and files lists of one, so a single flat() is enough: each
  // inner call has already flattened its own result. A folder that cannot be read fails the whole
  // listing.
  const found = shown.map((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? listWorkspaceFiles(path) : [path];
  });
  return (await Promise.all(found)).flat();
}
