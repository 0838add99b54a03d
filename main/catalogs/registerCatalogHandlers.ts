/*
 * Connects the catalog channels to the services behind them, one register function for each
 * subject. Most handlers wrap their result with `ipcOk` and run inside `answer`, which turns a
 * thrown error into a failure answer for the window. The work itself lies in the services; what is
 * decided here is the shape of the answer, the text for failures and, for submissions, where
 * progress goes.
 */
import { type CanvasShareProgress, IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, explainFailure, registerIpcHandler, registerIpcHandlerWithSender } from '../requests';
import { AnnouncementService } from './AnnouncementService';
import { canvasShareService } from './CanvasShareService';
import { fetchSharedMedia } from './fetchSharedMedia';
import { HomeBannerService } from './HomeBannerService';
import { miniClassroomService } from './MiniClassroomService';
import {
  listPromptGalleryPage,
  queryAllPrompts,
  queryFeaturedPrompts,
  queryPromptById,
  queryPromptCategories,
  searchPromptGallery,
} from './promptGallery';
import { submitCanvasShare } from './submitCanvasShare';

export function registerPromptHandlers(): void {
  const { prompts } = IPC_CHANNELS;
  const unknown = 'Unknown error';
  // A window may send no payload; the empty object then leads to the first page at the default
  // size.
  registerIpcHandler(
    prompts.list,
    answer(unknown, async (payload) => ipcOk(await listPromptGalleryPage(payload ?? {}))),
  );
  registerIpcHandler(
    prompts.search,
    answer(
      'Search failed',
      async (payload) => ipcOk(await searchPromptGallery(payload ?? {})),
      '[ipc:prompts:search] error:',
    ),
  );
  registerIpcHandler(
    prompts.getAll,
    answer(unknown, async () => ipcOk(await queryAllPrompts())),
  );
  registerIpcHandler(
    prompts.getFeatured,
    answer(unknown, async () => ipcOk(await queryFeaturedPrompts())),
  );
  registerIpcHandler(
    prompts.getCategories,
    answer(unknown, async () => ipcOk(await queryPromptCategories())),
  );
  registerIpcHandler(
    prompts.getById,
    answer(unknown, async ({ id }) => ipcOk(await queryPromptById(id))),
  );
}

/**
 * The service can be passed in, which lets a caller fix the program version that announcements are
 * compared with.
 */
export function registerAnnouncementHandlers(announcements = new AnnouncementService()): void {
  registerIpcHandler(
    IPC_CHANNELS.announcement.getActive,
    answer(
      'Failed to fetch announcements',
      async () => ipcOk(await announcements.getActive()),
      '[AnnouncementHandler] getActive failed:',
    ),
  );
}

export function registerHomeBannerHandlers(): void {
  // Made once at registration, so all requests share this instance.
  const banners = new HomeBannerService();
  registerIpcHandler(
    IPC_CHANNELS.homeBanner.getActive,
    answer(
      'Failed to fetch home banners',
      async () => ipcOk(await banners.getActive()),
      '[HomeBannerHandler] getActive failed:',
    ),
  );
}

export function registerMiniClassroomHandlers(): void {
  // Registered without `answer` or `ipcOk`: the window gets the bare value, which is null when
  // signed out, and an error would not become a failure answer here.
  registerIpcHandler(IPC_CHANNELS.miniClassroom.getData, () => miniClassroomService.getData());
}

export function registerCanvasShareHandlers(): void {
  const { canvasShare } = IPC_CHANNELS;
  registerIpcHandler(
    canvasShare.listCategories,
    answer('Failed to load categories', async () => ipcOk(await canvasShareService.listCategories())),
  );
  registerIpcHandler(
    canvasShare.listApproved,
    answer('Failed to load templates', async (page) => {
      // The result is spread beside `success` instead of placed under `data`, so windows read
      // `items` and `total` directly. `as const` keeps the type at the literal `true`, which tells
      // success from failure.
      return { success: true as const, ...(await canvasShareService.listApproved(page)) };
    }),
  );
  registerIpcHandler(
    canvasShare.listMine,
    answer('Failed to load shares', async () => ipcOk(await canvasShareService.listMine())),
  );
  registerIpcHandler(
    canvasShare.getDetail,
    answer('Not found', async (shareId) => {
      return { success: true as const, ...(await canvasShareService.getDetail(shareId)) };
    }),
  );
  // Needs the sender, because progress goes only to the window that submitted.
  registerIpcHandlerWithSender(
    canvasShare.submit,
    answer('Submission failed', async (request, window) => {
      const tell = (progress: CanvasShareProgress) => window.send(canvasShare.onProgress, progress);
      try {
        return { success: true as const, shareId: await submitCanvasShare(request, tell) };
      } catch (error) {
        // The window hears of a failure twice: as a last progress message that ends its display,
        // and through the rethrown error, which becomes the answer. Without the rethrow the
        // request would seem to succeed with no share id.
        tell({ phase: 'error', current: 0, total: 0, message: explainFailure(error) });
        throw error;
      }
    }),
  );
  registerIpcHandler(
    canvasShare.fetchArrayBuffer,
    answer('Failed to fetch media', async (url) => ipcOk(await fetchSharedMedia(url))),
  );
}
