import { useEffect, useState } from 'react';
import { useProjectStore } from '../stores';
import { completeOnboarding, loadAnnouncements, needsOnboarding, offerUpdate } from './startChecks';

/**
 * Looks once, at the start, for what the user should hear of: the first steps, a newer version, announcements.
 * The announcements wait until the others are settled and closed.
 */
export function useStartDialogs() {
  const [showOnboarding, setShowOnboarding] = useState(false);
  const [isChecked, setIsChecked] = useState(false);
  const isUpdateShown = useProjectStore((state) => state.showUpdateDialog);
  const hasAnnouncements = useProjectStore((state) => state.announcements.length > 0);

  useEffect(() => {
    // A check that fails has nothing to tell.
    const onboarding = needsOnboarding().then(setShowOnboarding, () => {});
    const update = offerUpdate().catch(() => {});
    void Promise.all([onboarding, update]).then(() => setIsChecked(true));
    loadAnnouncements().catch(() => {});
  }, []);

  useEffect(() => {
    if (isChecked && hasAnnouncements && !showOnboarding && !isUpdateShown) {
      useProjectStore.getState().setShowLaunchAnnouncement(true);
    }
  }, [isChecked, hasAnnouncements, showOnboarding, isUpdateShown]);

  return {
    showOnboarding,
    setShowOnboarding,
    finishOnboarding() {
      setShowOnboarding(false);
      completeOnboarding().catch(() => {});
    },
  };
}
