/*
 * Gathers what hooks know about the machine and hands each card its part, together with the
 * callbacks to recheck, install or cancel. Clicks go back to the hook that owns the state, and its
 * next answer comes down as props. The speech card appears only when its hook reports a folder. A
 * series of quick taps on the title starts a trial that shows programs and speech model as
 * missing, though a running model download stays visible; a recheck on a program card ends it.
 */
import { Dialog as Radix } from 'radix-ui';
import { useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { Button, joinClassNames } from '../../widgets';
import { AsrModelCard } from './AsrModelCard';
import { BrowserControlCard } from './BrowserControlCard';
import { DependencyCard } from './DependencyCard';
import { DEBUG_TAP_COUNT, DEBUG_TAP_WINDOW_MS } from './environmentStep';
import { ResolveMcpCard } from './ResolveMcpCard';
import { useBrowserControlState } from './useBrowserControlState';
import { useDependencies } from './useDependencies';
import { useSpeechModel } from './useSpeechModel';

interface OnboardingEnvironmentStepProps {
  onNext: () => void;
  onSkip: () => void;
  onOpenBrowserTutorial: () => void;
}

/** What is there on this machine, what is missing, and the way to it. Nothing here holds anybody up. */
export function OnboardingEnvironmentStep(props: OnboardingEnvironmentStepProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`onboarding.step1.${key}`);
  const programs = useDependencies();
  const [browser, recheckBrowser] = useBrowserControlState();
  const speech = useSpeechModel(text('asrName'));
  const [isTrial, setIsTrial] = useState(false);
  const countTap = useTaps(() => setIsTrial(true));
  // The trial replaces what is shown and leaves programs.found as it is. With bundled set to false
  // the FFmpeg card also offers its installation, which it would not do for a bundled program.
  const found = isTrial
    ? { zeravurarus: { available: false, bundled: false }, ffmpeg: { available: false, bundled: false } }
    : programs.found;

  // Both program cards get the same flag and the same recheck, so the button on either runs one
  // common check and the two turn busy together.
  const shared = {
    checking: programs.checking,
    onRecheck() {
      // If the trial went on, the new answer would stay hidden behind the pretended one.
      setIsTrial(false);
      void programs.check();
    },
  };

  return (
    <>
      <div className="tl-dialog__body">
        <Radix.Title
          className={joinClassNames('onboarding-step-title', isTrial && 'onboarding-step-title--debug')}
          title={isTrial ? 'Debug: 已激活未安装模拟模式' : undefined}
          onClick={countTap}
        >
          {text('title')}
        </Radix.Title>
        <p className="onboarding-step-desc">{text('desc')}</p>
        <ul className="dependency-list">
          <DependencyCard
            name={text('zeravurarusName')}
            result={found?.zeravurarus}
            installable={false}
            {...shared}
          />
          <DependencyCard
            name="FFmpeg"
            result={found?.ffmpeg}
            installable={!found?.ffmpeg.bundled}
            installing={programs.installing}
            installProgress={programs.installProgress}
            onInstall={programs.installFfmpeg}
            {...shared}
          />
          <BrowserControlCard
            status={browser}
            onRecheck={recheckBrowser}
            onOpenTutorial={props.onOpenBrowserTutorial}
          />
          <ResolveMcpCard />
          {speech.hasFolder && (
            <AsrModelCard
              name={text('asrName')}
              engine={isTrial && speech.engine.status !== 'downloading' ? { status: 'idle' } : speech.engine}
              onRecheck={speech.checkEngine}
              onDownload={speech.downloadModel}
              onCancel={speech.cancelDownload}
            />
          )}
        </ul>
      </div>
      <footer className="tl-dialog__foot">
        <p className="onboarding-step-tips">{text('tips')}</p>
        <Button tone="quiet" onClick={props.onSkip}>
          {t('onboarding.skip')}
        </Button>
        <Button tone="primary" data-first onClick={props.onNext}>
          {t('onboarding.next')}
        </Button>
      </footer>
    </>
  );
}

/** Calls back at the last of some quick taps. */
function useTaps(onLast: () => void): () => void {
  // A ref keeps the count across renders without causing one at each tap.
  const taps = useRef({ count: 0, last: 0 });
  return () => {
    const now = Date.now();
    const { count, last } = taps.current;
    // The gap is taken from the tap before, not from the first. With a window of 2000 ms, taps at
    // 0, 1500, 3000, 4500 and 6000 ms count from 1 to 5, while a gap of 2001 ms begins again at 1.
    const next = now - last <= DEBUG_TAP_WINDOW_MS ? count + 1 : 1;
    // Falling back to 0 at the last tap makes the next call need a whole new series; a sixth quick
    // tap counts as 1 when five are asked for.
    taps.current = { count: next === DEBUG_TAP_COUNT ? 0 : next, last: now };
    if (next === DEBUG_TAP_COUNT) onLast();
  };
}
