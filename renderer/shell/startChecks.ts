/*
 * Answers what a starting window has to ask: is there an update, are there announcements, are the
 * first steps still to do. Updates and announcements go into the project store, from which the
 * dialogs are shown, while the onboarding answer goes back to the caller. `dismissAnnouncements`
 * adds to the stored ids by which `loadAnnouncements` filters.
 */
import type { Announcement } from '../../common/home';
import { findNewestVersion, readStoredIds, storeIds, useProjectStore } from '../stores';

const DISMISSED_KEY = 'announcementDismissed';
const HOUR_MS = 3_600_000;

/** Asks whether there is a newer version, and offers it unless the user has just put it off. */
export async function offerUpdate(now = Date.now()): Promise<void> {
  const found = await findNewestVersion();
  if (!found || found.policy === 'none') return;
  const { policy, cooldownHours } = found;
  const dismissedAt = Number(localStorage.getItem('updateDismissedAt'));
  // Only a recommended update can be put off. A missing date becomes 0 and holds nothing back.
  if (policy === 'recommend' && dismissedAt && now - dismissedAt < cooldownHours * HOUR_MS) return;
  const { setUpdateInfo, setShowUpdateDialog } = useProjectStore.getState();
  setUpdateInfo(found);
  if (policy !== 'silent') setShowUpdateDialog(true);
}

/** Keeps the announcements that the user has not asked to see no more. */
export async function loadAnnouncements(): Promise<void> {
  const answer = await appBridge.announcement.getActive();
  if (!answer.success) return;
  const dismissed = readStoredIds(DISMISSED_KEY);
  const left = answer.data.filter(({ id }) => !dismissed.includes(id));
  if (left.length > 0) useProjectStore.getState().setAnnouncements(left);
}

export function dismissAnnouncements(announcements: readonly Pick<Announcement, 'id'>[]): void {
  // The set keeps an id that is dismissed twice from being stored twice.
  const ids = new Set([...readStoredIds(DISMISSED_KEY), ...announcements.map(({ id }) => id)]);
  storeIds(DISMISSED_KEY, [...ids]);
}

export async function needsOnboarding(): Promise<boolean> {
  const answer = await appBridge.settings.get();
  // Settings that cannot be read count as no need.
  return answer.success && answer.data.onboardingCompleted !== true;
}

export async function completeOnboarding(): Promise<void> {
  const answer = await appBridge.settings.get();
  if (!answer.success) return;
  const settings = { ...answer.data, onboardingCompleted: true };
  // `base` carries the settings as they were read, next to the changed copy.
  await appBridge.settings.save({ settings, base: answer.data });
}
