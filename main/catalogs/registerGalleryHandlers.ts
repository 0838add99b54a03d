/*
 * Registers the handlers for prompts, announcements, banners, courses and a user's own canvas
 * shares. A request goes from its channel through `answer` to a service or gallery query, and the
 * result comes back wrapped by `ipcOk`; the course data alone goes back as it is. Login checks for
 * the gallery happen inside its queries, not here.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, registerIpcHandler } from '../requests';
import { AnnouncementService } from './AnnouncementService';
import { canvasShareService } from './CanvasShareService';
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

export function registerPromptHandlers(): void {
  const { prompts } = IPC_CHANNELS;
  const unknown = 'Unknown error';
  // The payload may be missing, and the query reads its fields at once, so an empty object takes
  // its place.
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
  // Here the payload is required: `id` is taken from it without a default.
  registerIpcHandler(
    prompts.getById,
    answer(unknown, async ({ id }) => ipcOk(await queryPromptById(id))),
  );
}

/**
 * The default service is made when this function is called, not when the module loads, and only if
 * none is passed.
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
  // Lives as long as the handler that closes over it, so it is not made anew for each request.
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
  // The promise of the service is returned directly, so its value has no `success` field to check.
  registerIpcHandler(IPC_CHANNELS.miniClassroom.getData, () => miniClassroomService.getData());
}

export function registerCanvasShareHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.canvasShare.listMine,
    answer('Failed to load shares', async () => ipcOk(await canvasShareService.listMine())),
  );
}
