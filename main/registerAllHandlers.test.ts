/*
 * Registers all handlers with mostly empty services, then compares the channels that the bridge
 * asks for with those that have a handler. No request is sent, so nothing is learnt about the
 * answers. Both a channel without a handler and a listed one that has since got its handler make
 * the test fail.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { IPC_CHANNELS } from '../bridge';
import { channelsOfTheBridge } from '../bridge/fixtures';
import { ipc } from '../platform/desktop';
import type { WorkflowRuns } from './agents';
import type { ChatServices } from './chat';
import type { ConnectorService } from './connectors';
import { openMemoryDatabase } from './memory';
import { PersonaService } from './personas';
import { AssetServer } from './projects';
import { registerAllHandlers } from './registerAllHandlers';
import type { ResolveMcpServices } from './toolServers';

/** Requests that nobody answers yet. The list only gets shorter. */
const UNANSWERED = ['prompts:getByCategory'];

test('every request of the bridge is answered, but for those of subsystems still to come', () => {
  const database = openMemoryDatabase(join(mkdtempSync(join(tmpdir(), 'handlers-')), 'memory.db'));
  registerAllHandlers({
    // Asked only when a request comes.
    chats: { chat: {}, runs: {}, directChats: {} } as ChatServices,
    workflowRuns: {} as WorkflowRuns,
    projects: {
      files: { writeComposition: async () => undefined, writeFonts: async () => undefined },
      deleteRenderWorkDirs: async () => ({ deletedBytes: 0, deletedDirCount: 0 }),
      database: () => database,
      forgetAgentWork: async () => undefined,
      closeStudios: async () => undefined,
    },
    personaService: new PersonaService(database),
    assetServer: new AssetServer(() => []),
    resolveMcp: {} as ResolveMcpServices,
    connectors: {} as ConnectorService,
  });
  const { asked } = channelsOfTheBridge();
  // Makes sure that the bridge's channels were really collected: once UNANSWERED is empty, an
  // empty collection would pass the next check.
  expect(asked).toContain(IPC_CHANNELS.project.list);
  expect(asked.filter((channel) => !ipc.hasHandler(channel)).sort()).toEqual(UNANSWERED);
  database.close();
});
