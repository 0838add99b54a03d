/*
 * Shows a brief in short: its summary, its beats with their share of the film, and the number of
 * optimizations if there are some. The report is optional and stays folded until asked for;
 * without one the button is missing too. Whether it is open is local state and is forgotten on
 * unmounting.
 */
import { useState } from 'react';
import { formatBeatId, type VudeziBrief } from '../../../../../common/breakdown';
import { cutText } from '../../../../../common/text';
import { useTranslation } from '../../../../language';
import { Button } from '../../../../widgets';

/** The beginning of a report tells whether it is the right one. */
const SHOWN_LETTERS = 4000;

/** What a new film takes over from its reference. */
export function VudeziBriefPreview({ brief, report }: { brief: VudeziBrief; report?: string }) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  const text = (key: string) => t(`createProject.viralReplicate.${key}`);
  // The ratio is a fraction of the whole, so 0.25 reads 25%. Each is rounded by itself, and the
  // sum may miss 100: three beats of a third show 33% each, 99% in all.
  return (
    <section className="vudezi-preview">
      <h4>{text('briefPreview')}</h4>
      <p>{brief.summary}</p>
      <ol>
        {brief.beats.map(({ index, narrativeRole, durationRatio }) => (
          <li key={index}>
            {`${formatBeatId(index)} · ${narrativeRole} · ${Math.round(durationRatio * 100)}%`}
          </li>
        ))}
      </ol>
      {brief.optimizations.length > 0 && (
        <p>{t('createProject.viralReplicate.optimizations', { count: brief.optimizations.length })}</p>
      )}
      {report && (
        <>
          <Button tone="quiet" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            {text(isOpen ? 'hideReport' : 'showReport')}
          </Button>
          {isOpen && <pre>{cutText(report, SHOWN_LETTERS)}</pre>}
        </>
      )}
    </section>
  );
}
