import type { Announcement } from '../../common/home';
import { useProjectStore } from '../stores';

const DISMISSED_KEY = 'announcementDismissed';
const HOUR_MS = 3_600_000;

/** Asks whether there is a newer version, and offers it unless the user has just put it off. */
export async function offerUpdate(now = Date.now()): Promise<void> {
  const answer = await appBridge.updater.versionCheck();
  if (!answer.success || !answer.data || answer.data.policy === 'none') return;
  const { policy, cooldownHours } = answer.data;
  const dismissedAt = Number(localStorage.getItem('updateDismissedAt'));
  if (policy === 'recommend' && dismissedAt && now - dismissedAt < cooldownHours * HOUR_MS) return;
  const { setUpdateInfo, setShowUpdateDialog } = useProjectStore.getState();
  setUpdateInfo(answer.data);
  if (policy !== 'silent') setShowUpdateDialog(true);
}

/** Keeps the announcements that the user has not asked to see no more. */
export async function loadAnnouncements(): Promise<void> {
  const answer = await appBridge.announcement.getActive();
  if (!answer.success) return;
  const dismissed = readDismissed();
  const left = answer.data.filter(({ id }) => !dismissed.includes(id));
  if (left.length > 0) useProjectStore.getState().setAnnouncements(left);
}

export function dismissAnnouncements(announcements: readonly Pick<Announcement, 'id'>[]): void {
  const ids = new Set([...readDismissed(), ...announcements.map(({ id }) => id)]);
  localStorage.setItem(DISMISSED_KEY, JSON.stringify([...ids]));
}

function readDismissed(): unknown[] {
  try {
    const ids = JSON.parse(localStorage.getItem(DISMISSED_KEY) ?? '[]');
    return Array.isArray(ids) ? ids : [];
  } catch {
    return [];
  }
}

export async function needsOnboarding(): Promise<boolean> {
  const answer = await appBridge.settings.get();
  return answer.success && answer.data.onboardingCompleted !== true;
}

export async function completeOnboarding(): Promise<void> {
  const answer = await appBridge.settings.get();
  if (!answer.success) return;
  const settings = { ...answer.data, onboardingCompleted: true };
  await appBridge.settings.save({ settings, base: answer.data });
}
