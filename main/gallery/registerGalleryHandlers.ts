/*
 * Connects IPC channels for prompts, announcements, home banners, the mini classroom and canvas
 * shares to the functions that get their data. The register functions only install handlers; the
 * data is fetched when a request comes in. Most handlers pass through `answer` with a message for
 * failures and wrap their result in `ipcOk`; the mini classroom hands back its data bare.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { app } from '../../platform/desktop';
import { answer, registerIpcHandler } from '../shell';
import { canvasShareService } from './CanvasShareService';
import { readActiveAnnouncements, readHomeBanners } from './homeContent';
import { readMiniClassroom } from './miniClassroom';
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
  // A request may come without a payload: null and undefined both become an empty query, here and
  // in the search below.
  registerIpcHandler(
    prompts.list,
    answer(unknown, async (payload) => ipcOk(await listPromptGalleryPage(payload ?? {}))),
  );
  registerIpcHandler(
    prompts.search,
    answer('Search failed', async (payload) => ipcOk(await searchPromptGallery(payload ?? {}))),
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
  // Unlike list and search, this channel needs a payload object, since `id` is taken straight out
  // of it.
  registerIpcHandler(
    prompts.getById,
    answer(unknown, async ({ id }) => ipcOk(await queryPromptById(id))),
  );
}

/**
 * The version is a function so that it is read at each request, not at registration.
 */
export function registerAnnouncementHandlers(appVersion = () => app.version): void {
  registerIpcHandler(
    IPC_CHANNELS.announcement.getActive,
    answer('Failed to fetch announcements', async () => ipcOk(await readActiveAnnouncements(appVersion()))),
  );
}

export function registerHomeBannerHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.homeBanner.getActive,
    answer('Failed to fetch home banners', async () => ipcOk(await readHomeBanners())),
  );
}

export function registerMiniClassroomHandlers(): void {
  // Without `answer`, the caller gets the data itself, and null stands for a failed read.
  registerIpcHandler(IPC_CHANNELS.miniClassroom.getData, () =>
    readMiniClassroom().catch((error) => {
      console.error('[miniClassroom:getData] error:', error);
      return null;
    }),
  );
}

export function registerCanvasShareHandlers(): void {
  registerIpcHandler(
    IPC_CHANNELS.canvasShare.listMine,
    answer('Failed to load shares', async () => ipcOk(await canvasShareService.listMine())),
  );
}
