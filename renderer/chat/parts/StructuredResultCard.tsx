/*
 * Shows structured data as a card that opens. Closed, it has an icon and title for the category
 * and a summary of the first fields. Open, Value walks down the data, calling itself for lists and
 * objects until it meets plain values, and the raw JSON can be added below. Data that came as a
 * reply is also described in the console.
 */
import {
  Check,
  ChevronRight,
  FileText,
  Image,
  LayoutGrid,
  List,
  type LucideIcon,
  Search,
} from 'lucide-react';
import { type ReactNode, useEffect, useId, useState } from 'react';
import { isPlainObject } from '../../../common/json';
import { t, useTranslation } from '../../language';
import { Button } from '../../widgets';
import {
  categoryOf,
  type DataCategory,
  describeData,
  type StructuredData,
  spellOutKey,
  titleOf,
  visibleFields,
} from './read/structuredData';

/**
 * Being a Record over DataCategory, this does not compile if a category lacks its icon.
 */
const ICONS: Record<DataCategory, LucideIcon> = {
  research: Search,
  script: FileText,
  asset: Image,
  storyboard: LayoutGrid,
  unknown: List,
};

interface StructuredResultCardProps {
  data: StructuredData;
  /** The reply that it was, if it was one. */
  text?: string;
}

/** JSON of an agent or a tool, to be read by people. */
export function StructuredResultCard({ data, text }: StructuredResultCardProps) {
  // The helpers below use the imported t, so the card itself has to be drawn again when the
  // language changes.
  useTranslation();
  const body = useId();
  const [isOpen, setOpen] = useState(false);
  // Kept in the card and not in its body, so raw JSON that was shown is there again after closing
  // and opening.
  const [isRaw, setRaw] = useState(false);
  const category = categoryOf(data);
  const Icon = ICONS[category];
  const title = titleOf(data) ?? t(`chat.data.${category}`);
  // An effect keeps opening and closing from logging again; only a new data object or text does.
  // Without a text nothing is logged.
  useEffect(() => {
    if (text !== undefined) logData(data, text.length);
  }, [data, text]);
  return (
    <section className="data-card">
      <button
        type="button"
        className="data-card__head"
        aria-expanded={isOpen}
        aria-controls={body}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon size={16} />
        <b className="tl-one-line">{title}</b>
        {!isOpen && <span className="data-card__summary tl-one-line">{summarizeData(data)}</span>}
        <Check size={14} className="call-sign--complete" />
        <ChevronRight size={14} className="data-card__fold" />
      </button>
      {isOpen && (
        <div id={body} className="data-card__body">
          <Value value={data} isWhole />
          <Button tone="quiet" onClick={() => setRaw(!isRaw)}>
            {t(isRaw ? 'chat.data.hideRaw' : 'chat.data.showRaw')}
          </Button>
          {isRaw && <pre>{JSON.stringify(data, null, 2)}</pre>}
        </div>
      )}
    </section>
  );
}

/**
 * There is no limit to the depth, so the data must be free of cycles, as parsed JSON is. isWhole
 * is not passed down, which gives nested objects their own titles.
 */
function Value({ value, isWhole }: { value: unknown; isWhole?: boolean }): ReactNode {
  if (Array.isArray(value)) {
    return (
      <ol>
        {value.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the data never changes
          <li key={at}>
            <Value value={item} />
          </li>
        ))}
      </ol>
    );
  }
  if (!isPlainObject(value)) return <p>{primitiveText(value)}</p>;
  // That of the whole stands above it.
  const title = isWhole ? undefined : titleOf(value);
  return (
    <dl>
      {title && <dt className="data-card__title">{title}</dt>}
      {visibleFields(value).map(([key, field]) => (
        <div key={key}>
          <dt>{labelOf(key)}</dt>
          <dd>
            <Value value={field} />
          </dd>
        </div>
      ))}
    </dl>
  );
}

const SUMMARY_FRAGMENTS = 3;
const FRAGMENT_LENGTH = 60;

/** What the closed card says beside its title. */
export function summarizeData(data: StructuredData): string {
  if (Array.isArray(data)) return t('chat.data.list', { count: data.length });
  // Fields with nothing to say become an empty list and vanish before the cut, so they use up none
  // of the three places: of the values "", 2, true and "x", the last three are shown.
  const fragments = visibleFields(data).flatMap(([key, value]) => describeField(labelOf(key), value) ?? []);
  return fragments.slice(0, SUMMARY_FRAGMENTS).join(' · ') || t('chat.data.noDetails');
}

/**
 * An empty list, blank text or null gives undefined, while false, 0 and an object without keys
 * still give a fragment. Text stands without its label.
 */
function describeField(name: string, value: unknown): string | undefined {
  if (Array.isArray(value)) {
    return value.length > 0 ? t('chat.data.items', { name, count: value.length }) : undefined;
  }
  if (isPlainObject(value)) return t('chat.data.keys', { name, count: Object.keys(value).length });
  if (typeof value === 'boolean') return `${name}: ${value ? '✓' : '✗'}`;
  if (typeof value === 'number') return `${name}: ${value}`;
  const text = typeof value === 'string' ? value.trim() : '';
  // Measured after trimming: 60 characters stay whole, 61 become 60 and an ellipsis.
  return text.length > FRAGMENT_LENGTH ? `${text.slice(0, FRAGMENT_LENGTH)}…` : text || undefined;
}

function labelOf(key: string): string {
  // A key without a translation falls back to its spelled-out form, so unforeseen fields still get
  // a label.
  return t(`chat.data.fields.${key}`, { defaultValue: spellOutKey(key) });
}

function primitiveText(value: unknown): string {
  if (value === null || value === undefined) return t('chat.data.missing');
  if (typeof value === 'boolean') return t(value ? 'chat.data.yes' : 'chat.data.no');
  return String(value);
}

function logData(data: StructuredData, length: number): void {
  const summary = describeData(data, length);
  // Either sign alone raises the entry from info to a warning.
  const isOdd = summary.value.categoryLabel === 'unknown' || summary.value.hasJsonSchemaKeys;
  console[isOdd ? 'warn' : 'info'](`[structured-card] parsed=true | summary=${JSON.stringify(summary)}`);
}
