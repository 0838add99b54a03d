/*
 * Renders a parsed breakdown as a read-only sheet of titled sections. Everything comes from the
 * `brief` prop: there is no state, and nothing is written back. Rows of labels and values go
 * through the local `facts` helper, while Section and Tags give the parts their common shape.
 * Sections for viral mechanisms, optimizations and visual style are left out when the brief has
 * nothing for them.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatBeatId, type VudeziBrief } from '../../../common/breakdown';
import { useTranslation } from '../../language';
import { Badge, formatMinutesSeconds } from '../../widgets';
import './VudeziBriefViewer.css';

/** The structure of a video that a project is made after. Only the breakdown itself changes it. */
export function VudeziBriefViewer({ brief }: { brief: VudeziBrief }) {
  const { t } = useTranslation();
  // Takes the last part of a key: text('summary') looks up 'fileEditor.vudeziBrief.summary'. The
  // names of visual styles lie under another prefix, so they call `t` directly.
  const text = (key: string) => t(`fileEditor.vudeziBrief.${key}`);
  // The property name of an entry is both its React key and its label key, and the order of the
  // properties is the order of the rows. A new fact therefore needs a translation under the same
  // name. The title attribute keeps the full value within reach where the cell cuts it short.
  const facts = (entries: Record<string, string>) => (
    <dl className="vudezi-brief__facts">
      {Object.entries(entries).map(([key, value]) => (
        <div key={key}>
          <dt>{text(key)}</dt>
          <dd title={value}>{value}</dd>
        </div>
      ))}
    </dl>
  );
  // In the list of beats, startSec is measured against the whole video and durationRatio is a
  // share from 0 to 1. With a source of 60 seconds, a beat that starts at 15 with a ratio of 0.25
  // gets a left margin of 25% and a width of 25%, so the bars line up as a timeline. This needs a
  // source duration above zero.
  const { source, structure, hook, subtitleStrategy, editingRhythm, imitation, constraints, visual } = brief;
  // Both numbers are optional. They are compared with undefined, so a value of 0 still shows as
  // "0s", while a missing one spreads `false` into the object and adds no row.
  const { avgCutIntervalSec, climaxHoldSec } = editingRhythm;

  return (
    <article className="tl-sheet vudezi-brief">
      <p className="vudezi-brief__hint">{text('readonlyHint')}</p>
      <Section title={text('summary')}>
        <p>{brief.summary}</p>
      </Section>
      <Section title={text('source')}>
        {facts({
          fileName: source.fileName,
          duration: formatMinutesSeconds(source.durationSec),
          aspectRatio: source.aspectRatio,
          resolution: source.resolution,
        })}
      </Section>
      <Section title={text('structure')}>
        {facts({ structureType: structure.type, formula: structure.formula })}
        <ul>
          {structure.phases.map(({ id, timeRange, role, techniques }) => (
            <li key={id}>
              <strong>{timeRange}</strong>
              {[` · ${role}`, ...(techniques.length > 0 ? [techniques.join('、')] : [])].join(' · ')}
            </li>
          ))}
        </ul>
      </Section>
      <Section title={text('beats')}>
        <ol className="vudezi-brief__beats">
          {brief.beats.map(({ index, narrativeRole, startSec, durationRatio }) => (
            <li key={index}>
              <code>{formatBeatId(index)}</code>
              <span>{narrativeRole}</span>
              <i
                style={{
                  marginLeft: `${(startSec / source.durationSec) * 100}%`,
                  width: `${durationRatio * 100}%`,
                }}
              />
              <small>{Math.round(durationRatio * 100)}%</small>
            </li>
          ))}
        </ol>
      </Section>
      <Section title={text('hook')}>
        {facts({
          hookType: hook.type,
          hookVisual: hook.first3s.visual,
          hookSubtitle: hook.first3s.subtitle,
          hookRetention: hook.first3s.retentionReason,
        })}
      </Section>
      <Section title={text('subtitleStrategy')}>
        <p>{subtitleStrategy.style}</p>
        <Tags words={subtitleStrategy.patterns} />
      </Section>
      <Section title={text('editingRhythm')}>
        <p>{editingRhythm.overall}</p>
        {facts({
          ...(avgCutIntervalSec !== undefined && { avgCutInterval: `${avgCutIntervalSec}s` }),
          ...(climaxHoldSec !== undefined && { climaxHold: `${climaxHoldSec}s` }),
        })}
      </Section>
      {brief.viralMechanisms.length > 0 && (
        <Section title={text('viralMechanisms')}>
          <Tags words={brief.viralMechanisms} />
        </Section>
      )}
      <Section title={text('imitation')}>
        <div className="vudezi-brief__columns">
          <div>
            <h4>{text('keep')}</h4>
            {imitation.keep.length === 0 ? (
              '—'
            ) : (
              <ul>
                {imitation.keep.map((entry) => (
                  <li key={entry}>{entry}</li>
                ))}
              </ul>
            )}
          </div>
          <div>
            <h4>{text('avoid')}</h4>
            <Tags words={imitation.avoid} tone="danger" />
          </div>
        </div>
      </Section>
      {brief.optimizations.length > 0 && (
        <Section title={text('optimizations')}>
          <ul className="vudezi-brief__optimizations">
            {brief.optimizations.map(({ id, suggestion, adopted }) => (
              <li key={id}>
                <Badge tone={adopted ? 'success' : 'plain'}>
                  {adopted && <Check size={12} />}
                  {text(adopted ? 'adopted' : 'notAdopted')}
                </Badge>
                <span>{suggestion}</span>
              </li>
            ))}
          </ul>
        </Section>
      )}
      <Section title={text('constraints')}>
        {facts({
          targetDuration: formatMinutesSeconds(constraints.targetDurationSec),
          aspectRatio: constraints.aspectRatio,
        })}
      </Section>
      {visual && (
        <Section title={text('visual')}>
          {facts({ visualStyle: t(`fileEditor.visualSpec.styles.${visual.style}`) })}
          <p>{visual.promptAnchor}</p>
          {visual.notes && <p>{visual.notes}</p>}
        </Section>
      )}
    </article>
  );
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3>{title}</h3>
      {children}
    </section>
  );
}

/**
 * Each word serves as its own React key, so a list should not hold the same word twice.
 */
function Tags({ words, tone }: { words: readonly string[]; tone?: 'danger' }) {
  // An empty list leaves no empty box behind, but the heading around it stays. A section that
  // should vanish as a whole checks the length itself, as the one for viral mechanisms does.
  if (words.length === 0) return null;
  return (
    <div className="vudezi-brief__tags">
      {words.map((word) => (
        <Badge key={word} tone={tone}>
          {word}
        </Badge>
      ))}
    </div>
  );
}
