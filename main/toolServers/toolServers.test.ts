/*
 * Runs `McpServerManager` and the agent tools built on it against real child processes. A small
 * MCP server is written into a temporary folder and started with Node, and its argument chooses
 * how it behaves. Tests connect it, let it die or hang, and look at the status, the tool lists and
 * the process ids that come back. The manager is new for each test, but the script and the path of
 * the file `broken` are shared, so a test that creates that file has to remove it again.
 */
import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import type { McpServerConfig } from '../../common/settings';
import { GENERATE_WORKFLOW } from '../../common/workflow';
import { type AgentTool, RequestContext, type ToolContext } from '../../platform/agents';
import { listMcpAgentTools, McpServerManager, openServerTools } from '.';
import { ToolUnanswered } from './McpServerManager';

/**
 * The script lies outside the project, where a bare package name would not be found, so its
 * imports are full URLs, quoted for use as source text.
 */
const sdk = (path: string) => JSON.stringify(import.meta.resolve(`@modelcontextprotocol/sdk/${path}`));
const script = join(mkdtempSync(join(tmpdir(), 'tool-server-')), 'server.mjs');
const broken = join(dirname(script), 'broken');
// The folders that servers start in are made under HOME, so this keeps them out of the real one.
process.env.HOME = dirname(script);
// "pid" answers its process, "die" ends it, "hang" never answers; with the argument "mute" nothing ever does. With "grow"
// there is a tool that brings another; with "odd" there are tools without sense, announced whenever somebody asks for
// them, and "pid" answers how often that was; with "where" it answers the folder. While there is a file "broken", none starts.
writeFileSync(
  script,
  `import { existsSync } from 'node:fs';
   import { Server } from ${sdk('server/index.js')};
   import { StdioServerTransport } from ${sdk('server/stdio.js')};
   import { CallToolRequestSchema, ListToolsRequestSchema } from ${sdk('types.js')};
   if (existsSync(${JSON.stringify(broken)})) throw new Error('no such disk');
   if (process.argv[2] === 'mute') setInterval(() => {}, 1000);
   else {
     const server = new Server({ name: 's', version: '1' }, { capabilities: { tools: { listChanged: true } } });
     const names = process.argv[2] === 'grow' ? ['grow'] : ['pid', 'die', 'hang'];
     const inputSchema = { type: 'object' };
     const isOdd = process.argv[2] === 'odd';
     let lists = 0;
     server.setRequestHandler(ListToolsRequestSchema, async () => {
       lists += 1;
       if (isOdd) setImmediate(() => server.sendToolListChanged());
       // One that only reads destroys nothing, whatever it says.
       const annotations = { die: { destructiveHint: true }, hang: { destructiveHint: true, readOnlyHint: true } };
       const tools = names.map((name) => ({ name, description: 'Tool ' + name, inputSchema, annotations: annotations[name] }));
       return { tools: isOdd ? [null, { name: 5 }, { name: 'bare' }, ...tools] : tools };
     });
     server.setRequestHandler(CallToolRequestSchema, async ({ params }) => {
       if (params.name === 'grow') {
         names.push('grown');
         await server.sendToolListChanged();
       }
       if (params.name === 'die') {
         console.log('Bye!');
         console.error('no more paper');
         process.exit(1);
       }
       if (params.name === 'hang') await new Promise(() => {});
       return { content: [{ type: 'text', text: String(isOdd ? lists : process.argv[2] === 'where' ? process.cwd() : process.pid) }] };
     });
     await server.connect(new StdioServerTransport());
   }`,
);
const server = (name: string, ...args: string[]): McpServerConfig => ({
  name,
  transport: 'stdio',
  command: process.execPath,
  args: JSON.stringify([script, ...args]),
});

let manager = new McpServerManager();
afterEach(async () => {
  // Without this the child processes of a test would live on, and the mute one would never end by
  // itself.
  await manager.disconnectAll();
  manager = new McpServerManager();
});
const pidOf = async (tool: AgentTool) => {
  const { content } = await tool.execute({}, {} as ToolContext);
  return content[0].text;
};

test('a server that dies is shown so, and is back for the next call and the next run', async () => {
  // Not awaited, so that the listing below meets a connection that is still being made.
  const connected = manager.connectServer(server('own'));
  // A run that begins meanwhile waits for its tools.
  await vi.waitFor(() => expect(manager.getServerStatus('own')).toBe('connecting'));
  const tools = await listMcpAgentTools(manager);
  expect(Object.keys(tools)).toEqual(['mcp_own_pid', 'mcp_own_die', 'mcp_own_hang']);
  expect(tools.mcp_own_pid!.description).toBe('[own] Tool pid');
  await connected;
  const first = await pidOf(tools.mcp_own_pid!);

  // A server comes back in two ways, by a call to one of its tools and by a listing. The tool
  // object used here dates from before the death and must still work.
  for (const comeBack of [() => pidOf(tools.mcp_own_pid!), () => listMcpAgentTools(manager)]) {
    await expect(manager.callTool('own', 'die', {})).rejects.toThrow();
    // The status may change a little later than the call is rejected, so it is polled.
    await vi.waitFor(() => expect(manager.getServerStatus('own')).toBe('error'));
    await comeBack();
    expect(manager.getServerStatus('own')).toBe('connected');
  }
  // Another process id proves that a new process answers, not the old one.
  expect(await pidOf(tools.mcp_own_pid!)).not.toBe(first);
  await expect(manager.callTool('own', 'other', {})).rejects.toThrow('Available: pid, die, hang');
  await expect(manager.callTool('gone', 'pid', {})).rejects.toThrow('MCP server "gone" is not connected');
});

test('what calls itself destructive asks first, unless the user has started the run', async () => {
  await manager.connectServer(server('own'));
  const { mcp_own_pid: pid, mcp_own_die: die, mcp_own_hang: hang } = await listMcpAgentTools(manager);
  // A tool whose `requireApproval` is no function counts as one that does not ask.
  const asks = (tool: AgentTool | undefined, ...run: [string, string][]) =>
    typeof tool?.requireApproval === 'function' && tool.requireApproval({}, new RequestContext(run));
  const runs = ['article', GENERATE_WORKFLOW].map((id) => asks(die, ['workflowId', id]));
  // In order: `die` without a workflow asks, in `article` it asks, in the generate workflow it
  // does not. `pid` has no annotations, and for `hang` the read-only hint outweighs the
  // destructive one.
  expect([asks(die), ...runs, asks(pid), asks(hang)]).toEqual([true, true, false, false, false]);
});

test('each server starts in a folder of its own, whatever it is called', async () => {
  await manager.connectServer(server('notes', 'where'));
  // Given from where the studio was started.
  const args = JSON.stringify([relative(process.cwd(), script), 'where']);
  // The process runs in a folder of its own, so a relative script path works only if it is
  // resolved against the studio's folder first. The name `../..` must not lead out of the common
  // folder either.
  await manager.connectServer({ ...server('../..'), args });
  const tools = Object.values(await listMcpAgentTools(manager)).filter(({ id }) => id.endsWith('_pid'));
  const folders = await Promise.all(tools.map(pidOf));
  // The child reports its folder with symbolic links resolved, and the temporary folder may be
  // behind one, as on macOS. The name `../..` shrinks to a single dash, hence `server--`.
  const home = join(realpathSync(dirname(script)), '.tessaloom/tool-servers');
  expect(folders).toEqual([join(home, 'server-notes'), join(home, 'server--')]);
  // Windows completes the name of a program where it is told to look.
  const program = { ...server('gone'), command: './no-such-program' };
  await expect(manager.connectServer(program)).rejects.toThrow(join(process.cwd(), 'no-such-program'));
});

test('a server that cannot come back yet is tried again, once for all who wait for it', async () => {
  await manager.connectServer(server('own'));
  writeFileSync(broken, '');
  await expect(manager.callTool('own', 'die', {})).rejects.toThrow();
  await vi.waitFor(() => expect(manager.getServerStatus('own')).toBe('error'));
  // This listing tries a restart, which fails, and a run then gets no tools instead of an error.
  expect(await listMcpAgentTools(manager)).toEqual({});
  expect(manager.getAllServers()[0]?.error).toContain('Error: no such disk');
  rmSync(broken);
  // Three callers want the dead server back at the same moment.
  const [one, other, pid] = await Promise.all([
    listMcpAgentTools(manager),
    listMcpAgentTools(manager),
    manager.callTool('own', 'pid', {}),
  ]);
  expect(Object.keys(one)).toHaveLength(3);
  expect(Object.keys(other)).toHaveLength(3);
  // The same process id as before shows that the three shared one restart; with one process for
  // each caller, the later call could reach another.
  expect(pid).toEqual(await manager.callTool('own', 'pid', {}));
});

test('a server that was away when the studio started is there for the next run', async () => {
  writeFileSync(broken, '');
  // The failed server stays registered with its configuration, which is what lets a later listing
  // try it again.
  await expect(manager.connectServer(server('own'))).rejects.toThrow();
  expect(await listMcpAgentTools(manager)).toEqual({});
  rmSync(broken);
  expect(Object.keys(await listMcpAgentTools(manager))).toHaveLength(3);
});

test('a run has the tools that a server has announced, and keeps those of one that has died', async () => {
  // One that was switched off at the start keeps its place.
  manager.arrange(['own', 'growing']);
  await manager.connectServer(server('growing', 'grow'));
  await manager.connectServer(server('own'));
  const { list, leftOut } = await openServerTools('researcher', manager);
  // `growing` was connected first, yet the tools of `own` lead, as arranged.
  const before = await list();
  expect(Object.keys(before)).toEqual(['mcp_own_pid', 'mcp_own_die', 'mcp_own_hang', 'mcp_growing_grow']);
  await before.mcp_growing_grow!.execute({}, {} as ToolContext);
  await expect(manager.callTool('own', 'die', {})).rejects.toThrow();
  // By now `own` is dead and `growing` has announced a second tool. The list keeps the three of
  // the first and puts the new one at the end.
  const after = await list();
  expect(Object.keys(after)).toEqual([...Object.keys(before), 'mcp_growing_grown']);
  leftOut([after.mcp_growing_grown!]);
  // Tools left out are reported by the server's own name for them, `grown`, without the
  // `mcp_growing_` prefix.
  expect(manager.getAllServers().map((one) => one.leftOut)).toEqual([['grown'], []]);
  expect(await pidOf(after.mcp_own_pid!)).toBeDefined();
});

test('a server with faults keeps its sound tools, is not asked without end, and has the last word', async () => {
  await manager.connectServer(server('odd', 'odd'));
  const tools = await listMcpAgentTools(manager);
  // The entries `null` and the one with a number for a name are dropped; `bare` has no input
  // schema and is kept all the same.
  expect(Object.keys(tools)).toEqual(['mcp_odd_bare', 'mcp_odd_pid', 'mcp_odd_die', 'mcp_odd_hang']);
  // This server announces a change after each listing, so a client that asked at once every time
  // would be in a loop. The pause gives such a loop time to run up far more than ten listings.
  await sleep(300);
  expect(Number(await pidOf(tools.mcp_odd_pid!))).toBeLessThan(10);
  await expect(manager.callTool('odd', 'die', {})).rejects.toThrow();
  // The dying server prints `Bye!` to its standard output and this line to its error output; the
  // latter becomes the reason shown.
  await vi.waitFor(() => expect(manager.getAllServers()[0]?.error).toBe('no more paper'));
});

test('a server or tool that never answers holds nobody for ever', async () => {
  await expect(manager.connectServer(server('mute', 'mute'), { timeoutMs: 300 })).rejects.toThrow(
    'did not answer',
  );
  // A server that timed out stays in the list, so its error can be seen.
  expect(manager.getAllServers()).toMatchObject([{ config: { name: 'mute' }, status: 'error' }]);
  await manager.connectServer(server('own'));
  const hung = manager.callTool('own', 'hang', {}, { timeoutMs: 300 });
  await expect(hung).rejects.toThrow('MCP tool "hang" on server "own" timed out after 300ms');
  // The class tells a tool that gave no answer apart from one that failed.
  await expect(hung).rejects.toBeInstanceOf(ToolUnanswered);
  // One hanging call must not block the connection for the calls after it.
  expect(await manager.callTool('own', 'pid', {})).toBeDefined();
});
