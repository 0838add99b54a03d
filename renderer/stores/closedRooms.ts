import { HOME_LINK_TARGETS } from '../../common/home';

/**
 * What this version does not have yet. An entry that leads here is there but disabled, and says so. The list
 * only gets shorter: whoever builds a room takes it out, and the compiler then asks the shell to mount it.
 */
const CLOSED_ROOMS = [
  // Dialogs
  'onboarding',
  // Types of new projects
  'viral-replicate',
  // Pages over the whole window, by their route
  'canvas-templates',
  'editing-library',
  'inspiration',
  'skills-marketplace',
  // Tabs of the memory page
  'dataStorage',
  'mediaTasks',
  'scheduledTasks',
  // Pages of a project, by their name in `projectRoutes`
  'assetPreview',
  'characters',
  'locations',
  'seriesBible',
  'seriesOverview',
  'visualSpec',
  // A section of the home page
  'templateMarket',
  // Tool windows, by their id in `HOME_LINK_TARGETS`
  'ai-video-edit',
  'asr-tool',
  'image-splitter',
  'lip-sync-video',
  'mini-classroom',
  'motion-replicate',
  'prompt-gallery',
  'social-collect',
  'video-vudezi',
  'zeravuraru-preview',
] as const;
export type ClosedRoom = (typeof CLOSED_ROOMS)[number];

export function isRoomClosed(room: string): boolean {
  // The market of tools opens with the first tool it can offer.
  if (room === 'tools-marketplace') {
    return HOME_LINK_TARGETS.every(({ id, kind }) => kind !== 'tool' || isRoomClosed(id));
  }
  return (CLOSED_ROOMS as readonly string[]).includes(room);
}
