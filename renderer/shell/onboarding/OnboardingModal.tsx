/*
 * A modal dialog that stays open for as long as it is mounted and shows one of two contents,
 * chosen by `step`: the look at the machine, or `HomeTour`. Next and skip both lead from the first
 * to the second, and nothing here leads back. Each way out, be it the header's button, a close
 * request from Radix or the end of the tour, calls `onComplete`, so it is the owner who must
 * unmount it.
 */
import { Dialog as Radix } from 'radix-ui';
import { useState } from 'react';
import { joinClassNames } from '../../widgets';
import { HomeTour } from './HomeTour';
import { OnboardingEnvironmentStep } from './OnboardingEnvironmentStep';
import { OnboardingHeader, panelProps } from './OnboardingHeader';
import './onboarding.css';

interface OnboardingModalProps {
  onComplete: () => void;
  onOpenBrowserTutorial: () => void;
}

/** The first start: what is there on this machine and what is missing, then a tour of the home page. */
export function OnboardingModal({ onComplete, onOpenBrowserTutorial }: OnboardingModalProps) {
  const [step, setStep] = useState<1 | 2>(1);
  const showTour = () => setStep(2);
  return (
    <Radix.Root open onOpenChange={(open) => !open && onComplete()}>
      <Radix.Portal>
        <Radix.Overlay
          className={joinClassNames(
            'onboarding-overlay',
            step === 1 ? 'tl-dialog__scrim' : 'onboarding-overlay--tour',
          )}
        >
          {step === 1 ? (
            <Radix.Content className="tl-dialog onboarding-modal" {...panelProps}>
              <OnboardingHeader step={1} onClose={onComplete} />
              <OnboardingEnvironmentStep
                onNext={showTour}
                onSkip={showTour}
                onOpenBrowserTutorial={onOpenBrowserTutorial}
              />
            </Radix.Content>
          ) : (
            <HomeTour onDone={onComplete} onSkip={onComplete} />
          )}
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}
