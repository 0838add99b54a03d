/*
 * Connects the download windows with the collector services over IPC, with one registering
 * function for each platform. Readiness and cancelling are wired alike for all of them; collecting
 * and starting go through wrappers that add what each kind of request needs. Collecting is bound
 * to the life of its window, whereas starting hands a folder to the service and answers with a job
 * id, by which the job can later be cancelled. Nothing is kept here: running jobs belong to the
 * services.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import type { CollectDestination } from '../../common/collectors';
import type { Requester } from '../../platform/desktop';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../requests';
import type { DownloadService, PostDownloadService } from './jobs';
import { biliDownloadService } from './platforms/bilibili';
import { channelsDownloadService } from './platforms/channels';
import { douyinDownloadService } from './platforms/douyin';
import { ksDownloadService } from './platforms/kuaishou';
import { xhsDownloadService } from './platforms/xhs';

/**
 * The fallback text that goes to answer with each wrapped handler.
 */
const FAILED = 'Collector failed';

/**
 * The template spells out five keys, such as "xhsDownload", and so yields the union of their
 * channel groups. A new platform has to be added here before registerCommon accepts its channels.
 */
type CollectorChannels = (typeof IPC_CHANNELS)[`${'xhs' | 'douyin' | 'channels' | 'ks' | 'bili'}Download`];

export function registerXhsDownloadHandlers(): void {
  const { collect, start } = IPC_CHANNELS.xhsDownload;
  const service = xhsDownloadService;
  registerCommon(IPC_CHANNELS.xhsDownload, service);
  // This window gets its results under "notes", not "items", so findingItems does not fit.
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
  const { collect, start, startLive } = IPC_CHANNELS.douyinDownload;
  const service = douyinDownloadService;
  registerCommon(IPC_CHANNELS.douyinDownload, service);
  registerIpcHandlerWithSender(collect, findingItems(service));
  registerIpcHandlerWithSender(
    start,
    starting(({ items, mode, includeComments }, folder, window) =>
      service.startUserDirectoryJob(items, folder, window, mode, includeComments),
    ),
  );
  // A live recording starts from a room rather than from collected items, but obeys the same rule
  // about folders.
  registerIpcHandlerWithSender(
    startLive,
    starting(({ webRid, title }, folder, window) => service.startLiveRecord(webRid, folder, window, title)),
  );
}

export function registerChannelsDownloadHandlers(): void {
  const { collect, start } = IPC_CHANNELS.channelsDownload;
  const service = channelsDownloadService;
  registerCommon(IPC_CHANNELS.channelsDownload, service);
  // The service's result goes out as it is: it already has its items, next to the links that
  // failed. Wrapping it with findingItems would nest them one level too deep.
  registerIpcHandlerWithSender(
    collect,
    finding((request, window, signal) => service.collectItems(request, window, signal)),
  );
  registerIpcHandlerWithSender(start, startingItems(service));
}

export function registerKsDownloadHandlers(): void {
  const { collect, start } = IPC_CHANNELS.ksDownload;
  registerCommon(IPC_CHANNELS.ksDownload, ksDownloadService);
  registerIpcHandlerWithSender(collect, findingItems(ksDownloadService));
  registerIpcHandlerWithSender(start, startingItems(ksDownloadService));
}

export function registerBiliDownloadHandlers(): void {
  const { collect, start } = IPC_CHANNELS.biliDownload;
  registerCommon(IPC_CHANNELS.biliDownload, biliDownloadService);
  registerIpcHandlerWithSender(collect, findingItems(biliDownloadService));
  registerIpcHandlerWithSender(start, startingItems(biliDownloadService));
}

/** What every platform answers alike: whether it is ready, and the end of a job. */
function registerCommon({ checkReady, cancel }: CollectorChannels, service: DownloadService): void {
  registerIpcHandlerWithSender(
    checkReady,
    answer(FAILED, async (_: undefined, window: Requester) => {
      // Asked before the wait for readiness. A job is added to the answer only if the service
      // hands one over; otherwise the field is absent, not undefined.
      const job = service.takeOver(window);
      return ipcOk({ ...(await service.checkReady()), ...(job && { job }) });
    }),
  );
  // The answer is the same whatever the service does with the id, so it confirms the request and
  // not that a job was running.
  registerIpcHandler(cancel, ({ jobId }) => {
    service.cancel(jobId);
    return ipcOk({ cancelled: true as const });
  });
}

function findingItems<Request, Item>(service: {
  collectItems(request: Request, window: Requester, signal: AbortSignal): Promise<Item[]>;
}) {
  return finding(async (request: Request, window, signal) => ({
    items: await service.collectItems(request, window, signal),
  }));
}

/**
 * For services whose jobs need nothing but items, folder and window. Douyin passes a mode and
 * comments as well, and so calls starting itself.
 */
function startingItems<Item>(service: PostDownloadService<Item>) {
  return starting(
    ({ items }: { items: Item[]; destination: CollectDestination }, folder: string, window: Requester) =>
      service.startUserDirectoryJob(items, folder, window),
  );
}

/** With its window gone, nobody waits for what would be found: the user's browser is left in peace. */
function finding<Request, Found>(
  find: (request: Request, window: Requester, signal: AbortSignal) => Promise<Found>,
) {
  return answer(FAILED, async (request: Request, window: Requester) => {
    // Each request has its own controller, so one search that ends does not touch another of the
    // same window.
    const end = new AbortController();
    const forget = window.onDestroyed(() => end.abort(new Error('Cancelled')));
    try {
      return ipcOk(await find(request, window, end.signal));
    } finally {
      // Runs after success and failure alike; without it, every finished search would leave its
      // listener on the window.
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
    // Checked at run time because types do not hold across IPC. A missing destination ends in the
    // same error, and past this line the directory is known to exist in the type.
    if (destination?.type !== 'user-directory') {
      throw new Error('Invalid destination: UI may only use user-directory');
    }
    return ipcOk({ jobId: await start(request, destination.directory, window) });
  });
}
