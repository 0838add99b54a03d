import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { IPC_CHANNELS } from '../bridge';
import { channelsOfTheBridge } from '../bridge/fixtures';
import { ipc } from '../platform/desktop';
import type { WorkflowRuns } from './agents';
import type { ChatServices } from './chat';
import { openMemoryDatabase } from './memory';
import { PersonaService } from './personas';
import { AssetServer } from './projects';
import { registerAllHandlers } from './registerAllHandlers';

/** Requests that nobody answers yet. The list only gets shorter. */
const UNANSWERED = [
  'bili-download:cancel',
  'bili-download:checkReady',
  'bili-download:collect',
  'bili-download:start',
  'channels-download:cancel',
  'channels-download:checkReady',
  'channels-download:collect',
  'channels-download:start',
  'connector:getStatus',
  'connector:listRecentUnauthorized',
  'connector:saveSettings',
  'connector:setPlatformEnabled',
  'connector:testPlatform',
  'connector:testPush',
  'douyin-download:cancel',
  'douyin-download:checkReady',
  'douyin-download:collect',
  'douyin-download:start',
  'douyin-download:startLive',
  'inspiration:addFeed',
  'inspiration:createCategory',
  'inspiration:createFeed',
  'inspiration:deleteCategory',
  'inspiration:deleteFeed',
  'inspiration:discoverFeeds',
  'inspiration:discoverSubscriptions',
  'inspiration:getCategories',
  'inspiration:getEntries',
  'inspiration:getEntry',
  'inspiration:getFeedEntries',
  'inspiration:getFeeds',
  'inspiration:markCategoryAsRead',
  'inspiration:markFeedAsRead',
  'inspiration:openExternal',
  'inspiration:refreshCategory',
  'inspiration:refreshFeed',
  'inspiration:toggleBookmark',
  'inspiration:updateCategory',
  'inspiration:updateFeed',
  'ks-download:cancel',
  'ks-download:checkReady',
  'ks-download:collect',
  'ks-download:start',
  'mcp:downloadExtension',
  'mcp:getBrowserLogs',
  'mcp:getBrowserStatus',
  'mcp:getBrowserToken',
  'mcp:getExtensionPath',
  'prompts:getByCategory',
  'resolve-mcp:acceptConsent',
  'resolve-mcp:cancelInstall',
  'resolve-mcp:diagnose',
  'resolve-mcp:getLogs',
  'resolve-mcp:getStatus',
  'resolve-mcp:install',
  'resolve-mcp:recheck',
  'resolve-mcp:repair',
  'resolve-mcp:setEnabled',
  'resolve-mcp:start',
  'resolve-mcp:stop',
  'scheduledTasks:cancelRun',
  'scheduledTasks:create',
  'scheduledTasks:delete',
  'scheduledTasks:deleteReport',
  'scheduledTasks:get',
  'scheduledTasks:getReport',
  'scheduledTasks:getUnreadReportCount',
  'scheduledTasks:list',
  'scheduledTasks:listReports',
  'scheduledTasks:listRuns',
  'scheduledTasks:markReportRead',
  'scheduledTasks:runNow',
  'scheduledTasks:toggle',
  'scheduledTasks:update',
  'skills:checkUpdate',
  'skills:downloadDefaults',
  'skills:install',
  'skills:marketplace',
  'skills:uninstall',
  'vudezi:cancel',
  'vudezi:exportReport',
  'vudezi:getReport',
  'vudezi:listImportable',
  'vudezi:openReport',
  'vudezi:saveToTask',
  'vudezi:start',
  'xhs-download:cancel',
  'xhs-download:checkReady',
  'xhs-download:collect',
  'xhs-download:start',
];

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
  });
  const { asked } = channelsOfTheBridge();
  expect(asked).toContain(IPC_CHANNELS.project.list);
  expect(asked.filter((channel) => !ipc.hasHandler(channel)).sort()).toEqual(UNANSWERED);
  database.close();
});
