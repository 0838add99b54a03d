/*
 * Offers agents a tool that replaces a string in a text file of their project. The change is
 * computed in a callback of `changeTextFile`: read the bytes, replace, pass the text through
 * `withFormerNames`, note the hashes, and return what is to be written. For a film page this whole
 * sequence runs under the composition lock, and the call asks for approval.
 */
import { isUtf8 } from 'node:buffer';
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { readRegularFile } from '../../platform/files';
import { withCompositionLock } from '../compositions';
import { withFormerNames } from '../projects';
import { describeTool } from './context/describeTool';
import { isFilmPage, resolveToolPath } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { changeTextFile } from './files/changeTextFile';
import { replaceText } from './files/replaceText';
import { keepOwnChange } from './files/seenPages';
import { stripStepPrefix } from './files/stripStepPrefix';
import { filmPageOf } from './previewFilmChange';
import { sha256Of } from './proofs';
import { TOOL_IDS } from './toolIds';

/**
 * Leaves the callback when `oldString` isn't found. The callback's result is the text to write, so
 * it can't report this by returning.
 */
class NoMatch extends Error {}

export function createWorkspaceEditFileTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.editFile,
    description: describeTool(
      '编辑已有文件。先读取文件内容，然后执行字符串替换，最后写回。',
      ['修改现有源代码', '更新配置文件', '替换特定文本'],
      '需要提供 relativePath、oldString 和 newString。projectId 由系统自动注入。',
      'oldString 必须在文件中精确匹配（包括缩进和换行）。',
    ),
    requireApproval: ({ relativePath }) => isFilmPage(relativePath),
    approvedWith: filmPageOf(TOOL_IDS.editFile),
    inputSchema: z.object({
      relativePath: z.string().min(1).describe('相对于项目目录的文件路径'),
      oldString: z.string().describe('要替换的原始文本（必须精确匹配）'),
      newString: z.string().describe('替换后的新文本'),
      replaceAll: z.boolean().default(false).describe('是否替换所有匹配项（默认只替换第一个）'),
    }),
    execute: ({ relativePath, oldString, newString, replaceAll }, context) =>
      answerForProject(context, '编辑失败: ', async (projectId) => {
        const path = stripStepPrefix(relativePath);
        let replacements = 0;
        // Kept as a function, so that reading and writing both happen inside the lock when there
        // is one. Reading earlier could lose a change made while waiting for it.
        const edit = () =>
          changeTextFile(projectId, path, TOOL_IDS.editFile, async (file) => {
            const bytes = await readRegularFile(file);
            // What cannot be read as text would be written back damaged.
            if (!isUtf8(bytes)) throw new Error(`${path} 不是 UTF-8 文本`);
            const changed = replaceText(bytes.toString('utf8'), { oldString, newString, replaceAll });
            if (!changed) throw new NoMatch();
            replacements = changed.replacements;
            // May answer another text than the replacement gave, so the hash below is taken from
            // this one.
            const text = await withFormerNames(projectId, file, changed.text);
            keepOwnChange(context, file, sha256Of(bytes), sha256Of(text));
            return text;
          });
        try {
          // The tools that retime a film write its page under this lock.
          await (isFilmPage(path) ? withCompositionLock(resolveToolPath(projectId, path), edit) : edit());
        } catch (error) {
          // Only a missing match gets the advice below; other errors go on to `answerForProject`,
          // which was given the prefix for them.
          if (!(error instanceof NoMatch)) throw error;
          const message = '未找到匹配的文本。请确保 oldString 与文件内容完全一致（包括缩进和换行）。';
          return { success: false as const, message };
        }
        const which = replaceAll ? '所有匹配项' : '第 1 个匹配项';
        return { success: true as const, replacements, message: `已在 ${path} 中替换 ${which}` };
      }),
  });
}
