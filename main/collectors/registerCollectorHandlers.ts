import { IPC_CHANNELS, ipcOk } from '../../bridge';
import type { CollectDestination } from '../../common/collectors';
import type { Requester } from '../../platform/desktop';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../requests';
import type { DownloadService } from './jobs';
import { biliDownloadService } from './platforms/bilibili';
import { channelsDownloadService } from './platforms/channels';
import { douyinDownloadService } from './platforms/douyin';
import { ksDownloadService } from './platforms/kuaishou';
import { xhsDownloadService } from './platforms/xhs';

const FAILED = 'Collector failed';

export function registerXhsDownloadHandlers(): void {
  const { checkReady, collect, start, cancel } = IPC_CHANNELS.xhsDownload;
  const service = xhsDownloadService;
  registerIpcHandlerWithSender(checkReady, checking(service));
  registerIpcHandler(cancel, cancelling(service));
  registerIpcHandlerWithSender(
    collect,
    finding(async (request, window, signal) => ({
      notes: await service.collectNotes(request, window, signal),
    })),
  );
  registerIpcHandlerWithSender(
    start,
    starting(({ notes }, folder, window) => service.startUserDirectoryJob(notes, folder, window)),
  );
}

export function registerDouyinDownloadHandlers(): void {
  const { checkReady, collect, start, startLive, cancel } = IPC_CHANNELS.douyinDownload;
  const service = douyinDownloadService;
  registerIpcHandlerWithSender(checkReady, checking(service));
  registerIpcHandler(cancel, cancelling(service));
  registerIpcHandlerWithSender(
    collect,
    finding(async (request, window, signal) => ({
      items: await service.collectItems(request, window, signal),
    })),
  );
  registerIpcHandlerWithSender(
    start,
    starting(({ items, mode, includeComments }, folder, window) =>
      service.startUserDirectoryJob(items, folder, window, mode, includeComments),
    ),
  );
  registerIpcHandlerWithSender(
    startLive,
    starting(({ webRid, title }, folder, window) => service.startLiveRecord(webRid, folder, window, title)),
  );
}

export function registerChannelsDownloadHandlers(): void {
  const { checkReady, collect, start, cancel } = IPC_CHANNELS.channelsDownload;
  const service = channelsDownloadService;
  registerIpcHandlerWithSender(checkReady, checking(service));
  registerIpcHandler(cancel, cancelling(service));
  registerIpcHandlerWithSender(
    collect,
    finding((request, window, signal) => service.collectItems(request, window, signal)),
  );
  registerIpcHandlerWithSender(
    start,
    starting(({ items }, folder, window) => service.startUserDirectoryJob(items, folder, window)),
  );
}

export function registerKsDownloadHandlers(): void {
  const { checkReady, collect, start, cancel } = IPC_CHANNELS.ksDownload;
  const service = ksDownloadService;
  registerIpcHandlerWithSender(checkReady, checking(service));
  registerIpcHandler(cancel, cancelling(service));
  registerIpcHandlerWithSender(
    collect,
    finding(async (request, window, signal) => ({
      items: await service.collectItems(request, window, signal),
    })),
  );
  registerIpcHandlerWithSender(
    start,
    starting(({ items }, folder, window) => service.startUserDirectoryJob(items, folder, window)),
  );
}

export function registerBiliDownloadHandlers(): void {
  const { checkReady, collect, start, cancel } = IPC_CHANNELS.biliDownload;
  const service = biliDownloadService;
  registerIpcHandlerWithSender(checkReady, checking(service));
  registerIpcHandler(cancel, cancelling(service));
  registerIpcHandlerWithSender(
    collect,
    finding(async (request, window, signal) => ({
      items: await service.collectItems(request, window, signal),
    })),
  );
  registerIpcHandlerWithSender(
    start,
    starting(({ items }, folder, window) => service.startUserDirectoryJob(items, folder, window)),
  );
}

function checking(service: DownloadService) {
  return answer(FAILED, async (_: undefined, window: Requester) => {
    const job = service.takeOver(window);
    return ipcOk({ ...(await service.checkReady()), ...(job && { job }) });
  });
}

function cancelling(service: DownloadService) {
  return ({ jobId }: { jobId: string }) => {
    service.cancel(jobId);
    return ipcOk({ cancelled: true as const });
  };
}

/** With its window gone, nobody waits for what would be found: the user's browser is left in peace. */
function finding<Request, Found>(
  find: (request: Request, window: Requester, signal: AbortSignal) => Promise<Found>,
) {
  return answer(FAILED, async (request: Request, window: Requester) => {
    const end = new AbortController();
    const forget = window.onDestroyed(() => end.abort(new Error('Cancelled')));
    try {
      return ipcOk(await find(request, window, end.signal));
    } finally {
      forget();
    }
  });
}

/** Windows download into folders that the user picks; projects are for agents. */
function starting<Request extends { destination: CollectDestination }>(
  start: (request: Request, folder: string, window: Requester) => Promise<string>,
) {
  return answer(FAILED, async (request: Request, window: Requester) => {
    const { destination } = request;
    if (destination?.type !== 'user-directory') {
      throw new Error('Invalid destination: UI may only use user-directory');
    }
    return ipcOk({ jobId: await start(request, destination.directory, window) });
  });
}
