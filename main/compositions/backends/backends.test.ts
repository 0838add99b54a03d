/*
 * Checks which backend a project ends up with, which workflow a set of needs leads to, and how
 * long a stored execution can be read. The selection cases go through the real backends. Only the
 * tool list of the server manager is faked, so the tools in a row decide whether DaVinci Resolve
 * counts as connected and complete.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { mcpServerManager } from '../../toolServers';
import { BACKEND_EXECUTION_TTL_MS, BackendExecutionStore } from './BackendExecutionStore';
import type { EditingPlan } from './editingPlan';
import { selectBackend } from './selectBackend';
import { pickWorkflowPipeline } from './zeravurarusBackend';

afterEach(() => void vi.restoreAllMocks());

/**
 * These are the names the health check of Resolve asks for; a row with fewer of them makes it
 * fail.
 */
const allTools = ['resolve_control', 'project_manager', 'media_pool'];
const [away, lacking] = [
  'DaVinci Resolve MCP server is not connected',
  'DaVinci Resolve MCP is missing required tools',
];

// The last two columns are the backend chosen and the message of the reason. The row for
// 'constructor' proves that a name every object inherits is not taken for a registered backend.
test.each([
  [undefined, ['compose-html'], [], 'zeravurarus', undefined],
  ['zeravurarus', ['color-grade'], [], 'zeravurarus', 'Backend does not support: color-grade'],
  ['gone', ['render-video'], [], 'zeravurarus', 'Backend adapter not registered: gone'],
  ['constructor', ['render-video'], [], 'zeravurarus', 'Backend adapter not registered: constructor'],
  ['davinci-resolve', ['render-video'], [], 'zeravurarus', away],
  ['davinci-resolve', ['render-video'], ['resolve_control'], 'zeravurarus', lacking],
  ['davinci-resolve', ['timeline-nle'], [], 'davinci-resolve', 'Fallback backend also lacks: timeline-nle'],
  ['davinci-resolve', ['color-grade'], allTools, 'davinci-resolve', undefined],
  ['davinci-resolve', ['compose-html'], allTools, 'zeravurarus', 'Backend does not support: compose-html'],
] as const)('a project of %s that needs %j, with the tools %j', (id, needs, tools, selected, reason) => {
  const serverName = 'davinci-resolve';
  const offered = tools.map((name) => ({ name, serverName, description: '', inputSchema: {} }));
  vi.spyOn(mcpServerManager, 'getAvailableTools').mockReturnValue(offered as never);
  // Without an id the project has no choice of its own, which must lead to the default backend.
  const selection = selectBackend({ editingBackend: id && { default: id } }, needs);
  expect(selection).toMatchObject({
    selectedBackendId: selected,
    fallbackApplied: selected !== (id ?? 'zeravurarus'),
  });
  expect(selection.fallbackReason?.message).toBe(reason);
});

// The first row names the cards before the captions: rank decides, not the order of the needs.
test.each([
  ['embedded-captions', ['cards-overlay', 'captions-readable']],
  ['talking-head-recut', ['compose-html', 'cards-overlay']],
  ['general-video', ['render-video']],
] as const)('the pipeline %s serves %j', (pipeline, needs) => {
  expect(pickWorkflowPipeline(needs)).toBe(pipeline);
});

test('a prepared edit is kept for an hour', () => {
  // The store reads this variable as its clock, so time moves without waiting.
  let now = 0;
  const store = new BackendExecutionStore(() => now);
  const plan = {} as EditingPlan;
  const { backendExecutionId } = store.create({
    backendId: 'zeravurarus',
    plan,
    metadata: {},
    workspace: {} as never,
  });
  now = BACKEND_EXECUTION_TTL_MS - 1;
  expect(store.get(backendExecutionId).plan).toBe(plan);
  // The limit itself is already too late: one millisecond earlier the plan was still there.
  now++;
  expect(() => store.get(backendExecutionId)).toThrow(`Backend execution not found: ${backendExecutionId}`);
});
