/*
 * Merges new values into the stored brief of a reference film, after the user's approval. The
 * input schema is cut from the brief's own schema, so a picked field obeys the same rules in both.
 * Reading, merging, checking and writing happen under one lock on the file.
 */
import { parseVudeziBrief, VUDEZI_BRIEF_FILE_NAME, vudeziBriefSchema } from '../../common/breakdown';
import { parseJson, presentFields } from '../../common/json';
import { type AgentTool, defineTool } from '../../platform/agents';
import { readRegularText, withKeyedLock, writeJsonAtomic } from '../../platform/files';
import { resolveToolOutput } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

/** What an agent may change in the breakdown of a reference film: how to imitate it, not what was seen in it. */
const patchSchema = vudeziBriefSchema
  .pick({
    summary: true,
    optimizations: true,
    forbiddenTerms: true,
    subtitleStrategy: true,
    editingRhythm: true,
    viralMechanisms: true,
  })
  .partial();

export function createPatchVudeziBriefTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.patchVudeziBrief,
    description:
      '更新 vudezi-brief.json 结构侧字段（白名单：summary, optimizations 等）。禁止修改 beats / visual / constraints。',
    requireApproval: true,
    inputSchema: patchSchema,
    execute: (input, context) =>
      answerForProject(context, '', async (projectId) => {
        const patch = presentFields(input);
        if (Object.keys(patch).length === 0) throw new Error('patch_vudezi_brief: 至少提供一个字段');
        const file = resolveToolOutput(projectId, VUDEZI_BRIEF_FILE_NAME, TOOL_IDS.patchVudeziBrief);
        // The read belongs inside the lock: two patches that both read before either wrote would
        // lose the first one's fields.
        const brief = await withKeyedLock(file, async () => {
          const current = parseVudeziBrief(parseJson(await readRegularText(file)));
          // Patched fields replace the stored ones whole, so a new list is not joined to the old
          // one. The merged brief is parsed before the write, so one that fails leaves the file as
          // it was.
          const changed = parseVudeziBrief({ ...current, ...patch });
          await writeJsonAtomic(file, changed);
          return changed;
        });
        return { success: true as const, brief, message: '已更新 vudezi-brief.json' };
      }),
  });
}
