import { type ExecFileException, execFile } from 'node:child_process';
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { findOnPath } from '../../platform/files';
import { assertProjectFolder } from '../projects';
import { describeTool } from './context/describeTool';
import { resolveToolPath } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { searchWithoutGrep } from './files/searchWithoutGrep';
import { findWantedFiles, type WantedFiles } from './files/wantedFiles';
import { TOOL_IDS } from './toolIds';

const LONGEST_SEARCH_MS = 10_000;
const LARGEST_OUTPUT = 1024 * 1024;
/** Some files are a single line of a million letters. */
const LONGEST_LINE = 1000;

export function createWorkspaceGrepTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.grep,
    description: describeTool(
      '在项目目录下的文件中搜索文本内容。支持正则表达式和文件类型过滤。',
      ['查找特定函数或变量的使用位置', '搜索代码模式', '查找包含特定文本的文件'],
      '需要提供 pattern（搜索模式）。projectId 由系统自动注入。',
    ),
    inputSchema: z.object({
      pattern: z.string().min(1).describe('搜索的文本或正则表达式'),
      include: z
        .string()
        .optional()
        .describe('只搜索这些文件："*.ts" 看文件名，"episodes/ep-002/*.md" 也看文件夹'),
      maxResults: z.number().int().min(1).default(50).describe('最大返回结果数'),
      useRegex: z.boolean().default(false).describe('是否将 pattern 作为正则表达式'),
    }),
    execute: (search, context) =>
      answerForProject(context, '搜索失败: ', async (projectId) => {
        await assertProjectFolder(projectId);
        const files = await findWantedFiles(projectId, search.include);
        const where = [resolveToolPath(projectId, '.'), search, files, context.abortSignal] as const;
        const output = (await runGrep(...where)) ?? (await searchWithoutGrep(...where));
        const matches = output
          .split('\n')
          .filter(Boolean)
          .map((line) => {
            const [, file, number, content = ''] = /^(?:\.\/)*(.*?)\0(\d+):(.*)$/.exec(line) ?? [];
            return file && number
              ? { file, line: Number(number), content: content.trim().slice(0, LONGEST_LINE) }
              : { file: line, line: 0, content: '' };
          })
          .filter(({ file }) => files.isWanted(file))
          .slice(0, search.maxResults);
        const message = matches.length > 0 ? `找到 ${matches.length} 个匹配项` : '未找到匹配内容';
        return { success: true as const, matches, totalMatches: matches.length, message };
      }),
  });
}

/** Nothing where the system has no grep. */
function runGrep(
  root: string,
  search: { pattern: string; maxResults: number; useRegex: boolean },
  { folder, name }: WantedFiles,
  signal: AbortSignal,
): Promise<string | undefined> {
  const { pattern, maxResults, useRegex } = search;
  const args = [
    // Films and pictures are passed over: reading them through would take up the whole time. "s" keeps silent about
    // files that cannot be read, such as those that a save has just put in place.
    '-rnIs',
    // A zero byte ends the file's name, which may itself hold a colon.
    '--null',
    `--max-count=${maxResults}`,
    // As models write them: "a|b".
    useRegex ? '-E' : '-F',
    // grep compares names without their folders.
    ...(name ? [`--include=${name}`] : []),
    '-e',
    pattern,
    `./${folder}`,
  ];
  const limits = {
    cwd: root,
    timeout: LONGEST_SEARCH_MS,
    maxBuffer: LARGEST_OUTPUT,
    signal,
    windowsHide: true,
  };
  const program = findOnPath('grep');
  if (!program) return Promise.resolve(undefined);
  return new Promise((resolve, reject) => {
    execFile(program, args, limits, (error: ExecFileException | null, stdout, stderr) => {
      const code = String(error?.code ?? 0);
      // More was found than anybody reads, or a file could not be read: the other matches count all the same.
      const isPartial = code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER' || (code === '2' && !stderr);
      if (!error || code === '1' || isPartial) return resolve(stdout);
      if (code === 'ENOENT') return resolve(undefined);
      reject(error);
    });
  });
}
