/*
 * Runs the command line program inside a project folder with arguments chosen by the agent. The
 * arguments are checked as possible paths first, and the program starts only when all have passed.
 * A finished run and a refused one answer in the same shape, so the caller reads the exit code and
 * stderr in either case.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { resolveInside } from '../../platform/files';
import { runZeravurarusCli } from '../compositions';
import { resolveToolOutput, resolveToolPath } from './context/guardPath';
import { TOOL_IDS } from './toolIds';

export function createZeravurarusCliTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.zeravurarusCli,
    description:
      'Run ZeravUrarus CLI commands from a project folder. Use this, never npx or another package runner, for transcribe, remove-background, doctor and info.',
    requireApproval: false,
    inputSchema: z.object({
      projectId: z.string().min(1).describe('Project ID'),
      args: z
        .array(z.string())
        .min(1)
        .describe('CLI arguments, such as ["doctor"] or ["transcribe", "source.mp4", "--json"]'),
      timeout_ms: z
        .number()
        .int()
        .min(1000)
        .max(600_000)
        .default(120_000)
        .describe('Command timeout in milliseconds'),
      nodeEnv: z
        .enum(['development', 'production'])
        .default('production')
        .describe('Environment mode of the CLI process'),
    }),
    async execute({ projectId, args, timeout_ms, nodeEnv }, { abortSignal }) {
      try {
        const folder = resolveToolPath(projectId, '.');
        // Any argument may name a file to read or to write.
        const end = args.indexOf('--');
        // Plain words such as "doctor" are checked like paths too, and pass as names inside the
        // folder. Only the first "--" is skipped; a second one counts as a value.
        for (const [at, arg] of args.entries()) {
          if (at === end) continue;
          // Behind "--" nothing is an option, however it begins.
          const isOption = arg.startsWith('-') && (end < 0 || at < end);
          // The value is everything behind the first "=", so "--out=a=b.json" is checked as
          // "a=b.json". Taking only the second piece would check "a" and miss the rest.
          const value = isOption ? arg.split('=').slice(1).join('=') : arg;
          const file = resolveInside(folder, value);
          if (!file) throw new Error(`Path escapes project directory: ${value}`);
          // The result is not used; this call can stop the run only by throwing.
          resolveToolOutput(projectId, file, TOOL_IDS.zeravurarusCli);
        }
        const run = await runZeravurarusCli(folder, args, timeout_ms, nodeEnv, abortSignal);
        return { success: run.exitCode === 0, ...run };
      } catch (error) {
        return { success: false, exitCode: 1, stdout: '', stderr: messageOf(error) };
      }
    },
  });
}
