/*
 * Lists the recorded spans in a section that can be folded, with filters by type and project and a
 * pager. Whether it is open, the filters, the page and the rows are all kept in the memory store,
 * so they outlive this component. The components here only read that state and call the store's
 * setters and `loadSpans`; the table is mounted only while the section is open.
 */
import { useEffect } from 'react';
import type { SpanEntry } from '../../../bridge';
import { useTranslation } from '../../language';
import { formatFileSize, SPANS_PAGE_SIZE, useMemoryStore } from '../../stores';
import { Badge, Button, Notice, Select, type Tone } from '../../widgets';
import { Pager } from '../Pager';

/**
 * The tone of each type's badge. The order of the keys is also the order of the type filter's
 * options, and each key needs a translation under `type.`.
 */
const TYPE_TONES: Readonly<Record<string, Tone>> = {
  processor_run: 'plain',
  model_step: 'accent',
  model_generation: 'accent',
  tool_call: 'warning',
  model_chunk: 'plain',
  agent_run: 'success',
};
const SPAN_TYPE_FILTERS = Object.keys(TYPE_TONES);

/** The logs themselves, page by page. */
export function BrowseLogs() {
  const { t } = useTranslation();
  const { spanBrowseExpanded: isOpen, setSpanBrowseExpanded, loadSpans } = useMemoryStore();
  // What it showed when the view was left may have changed.
  useEffect(() => {
    // Reads the flag from the store instead of using `isOpen`, which would have to be a
    // dependency: the effect would then run again at each opening. As it is, it reloads only on
    // mount, from page 0.
    if (useMemoryStore.getState().spanBrowseExpanded) void loadSpans(0);
  }, [loadSpans]);
  return (
    <section className="logs-card tl-card" aria-label={t('settings.memory.spans.browse.title')}>
      <header>
        <h3>{t('settings.memory.spans.browse.title')}</h3>
        <Button aria-expanded={isOpen} onClick={() => setSpanBrowseExpanded(!isOpen)}>
          {t(`settings.memory.spans.browse.${isOpen ? 'collapse' : 'expand'}`)}
        </Button>
      </header>
      {isOpen && <LogTable />}
    </section>
  );
}

/**
 * An error hides the rows. Next, a list without rows says whether it is loading or empty. Rows
 * that are there stay in sight while others load, since `spansLoading` is only looked at when
 * there are none.
 */
function LogTable() {
  const { t } = useTranslation();
  const { spanRows, spanTotal, spanPage, spansLoading, spansError, spanCleanupLoading } = useMemoryStore();
  // The project filter takes its options from the breakdown by project. Until that is in the
  // store, all projects is the only choice.
  const { spanFilter, spanBrowseProjectId, spanProjectBreakdown } = useMemoryStore();
  // A changed filter goes to its setter alone; in this table only the pager calls `loadSpans`.
  const { setSpanFilter, setSpanBrowseProjectId, loadSpans } = useMemoryStore();
  const text = (key: string) => t(`settings.memory.spans.${key}`);
  return (
    <>
      <div className="logs-filters tl-bar">
        <Select
          value={spanFilter}
          options={[
            { value: '', label: `${text('filterLabel')}: ${text('filterAll')}` },
            ...SPAN_TYPE_FILTERS.map((type) => ({ value: type, label: text(`type.${type}`) })),
          ]}
          onChange={setSpanFilter}
          label={text('filterLabel')}
          disabled={spanCleanupLoading}
        />
        <Select
          value={spanBrowseProjectId}
          options={[
            { value: '', label: text('browse.projectAll') },
            ...(spanProjectBreakdown?.projects ?? []).map(({ projectId, topic }) => ({
              value: projectId,
              label: topic,
            })),
          ]}
          onChange={setSpanBrowseProjectId}
          label={text('browse.projectFilter')}
          disabled={spanCleanupLoading}
        />
      </div>
      {spansError ? (
        <Notice tone="danger">
          <span>{spansError}</span>
        </Notice>
      ) : spanRows.length === 0 ? (
        <p role="status">{text(spansLoading ? 'loading' : 'empty')}</p>
      ) : (
        <table className="logs-table">
          <thead>
            <tr>
              {['colDate', 'colType', 'colDuration', 'colInput', 'colOutput'].map((column) => (
                <th key={column}>{text(column)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {spanRows.map((span) => (
              <LogRow key={span.id} span={span} />
            ))}
          </tbody>
        </table>
      )}
      <Pager
        page={spanPage}
        size={SPANS_PAGE_SIZE}
        total={spanTotal}
        disabled={spanCleanupLoading}
        onChange={(page) => void loadSpans(page)}
      />
    </>
  );
}

/**
 * Sizes and duration are formatted for reading; the date cell shows only the day and keeps the
 * full time for its tooltip.
 */
function LogRow({ span }: { span: SpanEntry }) {
  const { t, language } = useTranslation();
  const { type, createdAt, duration, inputSize, outputSize, status } = span;
  const time = new Date(createdAt);
  // A type that isn't in `TYPE_TONES` appears under its raw name, as no translation key is assumed
  // for it. Its badge gets an undefined tone, unless the span has failed: an error status
  // overrides the tone of the type, so a failed `tool_call` is 'danger' and not 'warning'.
  const name = SPAN_TYPE_FILTERS.includes(type) ? t(`settings.memory.spans.type.${type}`) : type;
  return (
    <tr>
      <td title={time.toLocaleString(language)}>{time.toLocaleDateString(language)}</td>
      <td>
        <Badge tone={status === 'error' ? 'danger' : TYPE_TONES[type]}>{name}</Badge>
      </td>
      <td>{t('settings.memory.spans.durationMs', { ms: duration.toLocaleString(language) })}</td>
      <td>{formatFileSize(inputSize)}</td>
      <td>{formatFileSize(outputSize)}</td>
    </tr>
  );
}
