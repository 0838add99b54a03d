/*
 * Prints, for each agent in `TOOL_SETS`, the size of its instructions, the held tools they never
 * name, and the lines naming tools it does not hold. It asserts nothing and fails only when
 * something throws.
 */
import { test } from 'vitest';
import { AGENT_DEFINITIONS, getAgentDefinition } from '../common/instructions';
import { TOOL_IDS, TOOL_SETS, COMMITTED_PRIMITIVES } from '../main/tools';
import { SKILL_TOOL_IDS, WORKSPACE_TOOL_IDS as W, estimateTokens } from '../platform/agents';
test('x', () => {
  const all = [...Object.values(TOOL_IDS), ...Object.values(SKILL_TOOL_IDS)];
  for (const [id, held] of Object.entries(TOOL_SETS)) {
    const text = getAgentDefinition(id)!.defaultInstructions;
    const has = new Set<string>([...held, ...Object.values(SKILL_TOOL_IDS), W.readFile, W.listFiles, W.fileStat, W.grep, ...(id==='video-editor'?[W.writeFile,W.editFile,W.mkdir]:[]), ...(id in COMMITTED_PRIMITIVES?['commit_plan_artifact']:[])]);
    console.log('\n##', id, text.length, estimateTokens(text));
    for (const tool of all) {
      if (has.has(tool)) { if(!text.includes(tool) ) console.log('   (held, never named:', tool,')'); continue; }
      // An underscore counts as part of a word, so `plan` would not match inside
      // `commit_plan_artifact`.
      for (const line of text.split('\n')) if (new RegExp(`\\b${tool}\\b`).test(line)) console.log('  ', tool, '|', line.slice(0, 170));
    }
  }
});
