/*
 * Runs the lint on a composition's workspace and answers with the findings, a readable text and
 * whether rendering may follow. The folder comes from findComposition, and each call makes its own
 * lint service, so no state is carried over here.
 */
import { z } from 'zod';
import { formatZeravuraruLintText, hasPassedLint } from '../../common/compositions';
import { type AgentTool, defineTool } from '../../platform/agents';
import { ZeravuraruLintService } from '../compositions';
import { findComposition } from './context/findComposition';
import { extractDelegationProof } from './proofs';
import { TOOL_IDS } from './toolIds';

export function createZeravuraruLintTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.zeravuraruLint,
    description:
      'Run ZeravUrarus CLI lint on the current ZeravUraru workspace and return structured findings. Call before zeravuraru_render: fix all errors; fix warnings when practical. seriesMode=multi uses episodes/{episodeId}.',
    requireApproval: false,
    runsInOrder: true,
    inputSchema: z.object({
      projectId: z.string().min(1).describe('Project ID'),
      episodeId: z.string().optional().describe('seriesMode=multi 分集 ID；可省略，从 requestContext 读取'),
    }),
    async execute(call, context) {
      const found = await findComposition(call, context);
      // An unknown project throws here instead of giving a result, since a result without findings
      // could be taken for a lint that ran.
      if (!found) throw new Error(`Project not found: ${call.projectId}`);
      const verdict = await new ZeravuraruLintService().lint(found.workspaceRoot);
      // The parts are picked out for the answer, but the proof and canRender are worked out from
      // the whole verdict. Lint errors are therefore ordinary results and do not throw.
      const { lintState, summary, findings, exitCode, rawText } = verdict;
      const delegationProof = extractDelegationProof(TOOL_IDS.zeravuraruLint, verdict);
      return {
        lintState,
        summary,
        findings,
        exitCode,
        formattedText: formatZeravuraruLintText(findings, summary, rawText),
        canRender: hasPassedLint(verdict),
        ...(delegationProof && { delegationProof }),
      };
    },
  });
}
