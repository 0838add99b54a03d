import type { ReactNode } from 'react';
import type { CanvasNodeStatus, CanvasNodeType } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { FilmIdle, FilmPicture, FilmStrip, FilmWork } from './Film';
import { NodeFailure, NodeFrame, NodeMark } from './NodeFrame';

interface FilmNodeProps {
  kind: CanvasNodeType;
  /** Under it are the texts of the kind: "generating", "result", "previousResult", "error". */
  texts: string;
  className: string;
  selected?: boolean;
  data: {
    label: string;
    status: CanvasNodeStatus;
    resultVideoUrl?: string;
    errorMessage?: string | null;
  };
  look?: 'cut' | 'human' | 'clapper';
  ratio?: string;
  leastWidth?: number;
  /** In place of what went wrong: a text for all failures. */
  failure?: string;
  /** Tells more about an earlier result that was kept. */
  keptText?: string;
  /** The film that it will work on; shown until there is a result. */
  source?: { url: string; text: string; fault?: string };
  idleText: string;
  idle?: ReactNode;
  isSilent?: boolean;
}

/** A node that makes a film: at work, done, failed, or still hollow. */
export function FilmNode({ kind, texts, className, selected, data, look, ratio, ...own }: FilmNodeProps) {
  const { t } = useTranslation();
  const { label, status } = data;
  const result = data.resultVideoUrl?.trim();
  const failure = data.errorMessage?.trim();
  const working = t(`${texts}.generating`);
  const { leastWidth = 180, source } = own;

  let mark: { text?: string; isWarning?: boolean; title?: string } = {};
  let frame: ReactNode;
  let isEmpty = false;
  if (status === 'generating') {
    frame = <FilmWork label={working} isSilent={own.isSilent} />;
  } else if (result) {
    // The last try failed, and what there was before is still there.
    mark = failure
      ? { text: t(`${texts}.previousResult`), isWarning: true, title: own.keptText ?? failure }
      : { text: t(`${texts}.result`) };
    frame = <FilmPicture url={result} label={label} />;
  } else if (status === 'error') {
    frame = <NodeFailure reason={own.failure ?? (failure || t(`${texts}.error`))} />;
  } else if (source?.url) {
    mark = source.fault ? { text: source.fault, isWarning: true } : { text: source.text };
    frame = <FilmPicture url={source.url} label={source.text} isMuted />;
  } else {
    isEmpty = true;
    frame = <FilmIdle label={own.idleText}>{own.idle}</FilmIdle>;
  }
  return (
    <NodeFrame
      kind={kind}
      className={className}
      selected={selected}
      status={status === 'error' && result ? 'done' : status}
      least={{ width: leastWidth, height: 100 }}
      keepsShape
    >
      <NodeMark kind={kind} name={label} {...mark} />
      <FilmStrip look={look} ratio={ratio} isEmpty={isEmpty}>
        {frame}
      </FilmStrip>
    </NodeFrame>
  );
}

/** The shape of what will be made; nothing when that is not known. */
export function ratioOf({ width, height }: { width?: number; height?: number }): string | undefined {
  return width && height && width > 0 && height > 0 ? `${width} / ${height}` : undefined;
}
