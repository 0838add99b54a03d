import { stat } from 'node:fs/promises';
import { succeeds } from '../../../common/errors';
import { isPlainObject, textOf } from '../../../common/json';
import type { ToolResultRecord } from '../../../platform/agents';
import { resolveToolPath } from '../context/guardPath';
import { TOOL_IDS } from '../toolIds';

/** By tool, the fields of its answer that name what it has written. */
const WRITERS = new Map<string, string[]>([
  [TOOL_IDS.ffmpeg, ['outputPath']],
  [TOOL_IDS.speechToText, ['srtPath', 'transcriptPath']],
]);

/** The files beside the film that an agent has cut, converted or transcribed, as far as they are still there. */
export async function listWrittenFiles(
  projectId: string,
  toolResults: readonly ToolResultRecord[],
): Promise<string[]> {
  const named = toolResults.flatMap(({ toolName, result, isError }) => {
    if (isError || !isPlainObject(result) || result.success !== true) return [];
    return (WRITERS.get(toolName) ?? []).flatMap((field) => textOf(result[field]) || []);
  });
  const locate = async (path: string) => stat(resolveToolPath(projectId, path));
  const there = await Promise.all(
    [...new Set(named)].map(async (path) => ((await succeeds(locate(path))) ? path : [])),
  );
  return there.flat();
}
