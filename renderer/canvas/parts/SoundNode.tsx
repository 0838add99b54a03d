/*
 * Draws a node for a sound as one strip whose content depends on the status and the result in its
 * data. Work in progress comes before everything, then a sound that can be played, then a failure,
 * then the idle wave. A failed try therefore doesn't hide an earlier sound: the player stays, and
 * the name above it carries the reason. The name line appears in all four cases and adds news of
 * the node when no failure has to be told.
 */
import type { ReactNode } from 'react';
import type { CanvasNodeStatus, CanvasNodeType } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { NodeSign } from '../../panels';
import { joinClassNames, WaveformPlayer } from '../../widgets';
import { NodeFailure, NodeFrame, NodeLight } from './NodeFrame';
import { useNodeNews } from './nodeNews';

/**
 * Whatever is not unpacked by name in SoundNode ends up in "own": the texts, "below",
 * "isResizable" and "target".
 */
interface SoundNodeProps {
  kind: CanvasNodeType;
  className: string;
  selected?: boolean;
  data: { label: string; status?: CanvasNodeStatus; errorMessage?: string | null };
  /** The text while it is being made. */
  working?: string;
  result?: { url: string; seconds?: number; speed?: number };
  idleText: string;
  below?: ReactNode;
  isResizable?: boolean;
  target?: string | null;
}

/** A low strip with the sign of its kind at the left. */
export function SoundNode({ kind, className, selected, data, result, ...own }: SoundNodeProps) {
  const { t } = useTranslation();
  const { label, status } = data;
  // A message of blanks alone becomes an empty string, so the failed branch falls back to the
  // general text.
  const failure = data.errorMessage?.trim();
  const isWorking = status === 'generating';
  // An error counts as failed only without a sound to fall back on. With status "error" and a url
  // from before, this is false: the frame gets no status, and the player is shown with the failure
  // handed to the name.
  const hasFailed = status === 'error' && !result?.url;
  const isIdle = !isWorking && !hasFailed && !result?.url;
  return (
    <NodeFrame
      kind={kind}
      className={className}
      selected={selected}
      status={hasFailed || isWorking ? status : undefined}
      least={own.isResizable === false ? undefined : { width: 220, height: 80 }}
      target={own.target}
    >
      <div className="canvas-node__body">
        <div className={joinClassNames('sound', isIdle && 'sound--idle')}>
          <span className="sound__kind">
            <NodeSign kind={kind} size={27} />
          </span>
          <div className="sound__content">
            {isWorking ? (
              <SoundWork label={own.working ?? ''} name={label} />
            ) : result?.url ? (
              <>
                <SoundName keptAfter={failure}>{label}</SoundName>
                <div className="nodrag nopan">
                  <WaveformPlayer
                    variant="strip"
                    audioUrl={result.url}
                    duration={result.seconds}
                    playbackRate={result.speed}
                    label={label}
                  />
                </div>
              </>
            ) : hasFailed ? (
              <>
                <SoundName>{label}</SoundName>
                <NodeFailure reason={failure || t('canvas.aiAudio.error')} />
              </>
            ) : (
              <>
                <SoundName>{label}</SoundName>
                <div role="img" aria-label={own.idleText}>
                  <QuietWave />
                </div>
                {own.below}
              </>
            )}
          </div>
        </div>
      </div>
    </NodeFrame>
  );
}

/** With a word on it when the last try has failed, and this is the sound from before. */
function SoundName({ children, keptAfter }: { children: string; keptAfter?: string }) {
  const { t } = useTranslation();
  const latest = useNodeNews();
  // The hook above runs on each drawing, as hooks must; its answer is dropped here when a failure
  // is told, so the two marks never stand side by side.
  const news = keptAfter ? undefined : latest;
  // Without a name the line still appears if it has a mark to carry.
  if (!children.trim() && !keptAfter && !news) return null;
  return (
    <header className="tl-one-line" title={keptAfter ?? (news && t(`canvas.${news}.hint`)) ?? children}>
      {news && <span className="canvas-node__mark-warning">{t(`canvas.${news}.mark`)} </span>}
      {keptAfter && <span className="canvas-node__mark-warning">{t('canvas.aiVideo.previousResult')} </span>}
      {children}
    </header>
  );
}

function SoundWork({ label, name }: { label: string; name: string }) {
  return (
    <>
      <SoundName>{name}</SoundName>
      <NodeLight label={label} />
    </>
  );
}

/**
 * Worked out once when the module loads, since the wave is the same for each idle node. The 26
 * bars stand 4 apart, from x = 2 to x = 102, inside the 104 of the viewBox.
 */
const BARS = Array.from({ length: 26 }, (_, at) => {
  // Half the length of a bar, between 2.5 and 7.5, so that around the middle at 8 it stays within
  // the height of 16. Bar 0 has sine 0 and hence 2.5: "M2 5.5v5.0".
  const height = 2.5 + 5 * Math.abs(Math.sin(at * 0.9) * Math.cos(at * 0.31));
  return `M${at * 4 + 2} ${(8 - height).toFixed(1)}v${(2 * height).toFixed(1)}`;
}).join('');

/** Stands for a sound that does not exist yet. */
function QuietWave() {
  return (
    <svg className="sound__quiet" viewBox="0 0 104 16" preserveAspectRatio="none" aria-hidden="true">
      <path d={BARS} stroke="currentColor" strokeWidth="2.2" strokeLinecap="round" />
    </svg>
  );
}
