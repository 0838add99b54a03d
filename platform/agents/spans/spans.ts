import { randomUUID } from 'node:crypto';
import { messageOf } from '../../errors';
import { hideKnown, hideMember, hideSecrets } from '../../secrets';
import type { MemoryPlace } from '../state';
import type { AgentStorage, SpanRow } from '../storage/storage';
import { jsonWithoutMedia, withoutMedia } from '../withoutMedia';

export type SpanType =
  'processor_run' | 'model_step' | 'model_generation' | 'tool_call' | 'model_chunk' | 'agent_run';

/** Given to a runtime that shall record what its agents do. */
export interface SpanConfig {
  serviceName: string;
  /** Beside the span table of the storage. */
  exporters?: SpanExporter[];
}

export interface SpanExporter {
  export(serviceName: string, spans: readonly SpanRow[]): Promise<void>;
}

/** Sends the spans to a collector. Does nothing without an address. */
export function hostedSpanExporter(c: { address: string }): SpanExporter {
  return {
    async export(serviceName, spans) {
      if (!c.address) return;
      const response = await globalThis.fetch(c.address, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ serviceName, spans }),
        signal: AbortSignal.timeout(15_000),
      });
      if (!response.ok) throw new Error(`The span collector answered HTTP ${response.status}`);
    },
  };
}

export interface Span {
  end(outcome: { output?: unknown; error?: unknown }): void;
}

const BATCH = 100;
const BATCH_DELAY_MS = 2_000;
const LONGEST_TEXT = 65_536;
const NO_SPAN: Span = { end: () => {} };

/** Starts a span, or a dummy when nothing is recorded. `input` is only looked at when it is. */
export function startSpan(
  recorder: SpanRecorder | undefined,
  type: SpanType,
  place: MemoryPlace | undefined,
  input: () => unknown,
): Span {
  return recorder?.start(type, place, input()) ?? NO_SPAN;
}

/** Writes ended spans in batches. What leaves it holds no pictures and no secrets. */
export class SpanRecorder {
  readonly #storage: AgentStorage;
  readonly #config: SpanConfig;
  #ended: SpanRow[] = [];
  #timer: NodeJS.Timeout | undefined;
  #exporting: Promise<unknown> = Promise.resolve();

  constructor(storage: AgentStorage, config: SpanConfig) {
    this.#storage = storage;
    this.#config = config;
  }

  start(type: SpanType, place: MemoryPlace | undefined, input: unknown): Span {
    const startedAt = new Date().toISOString();
    const written = this.#write(input);
    let open = true;
    return {
      end: ({ output, error }) => {
        if (!open) return;
        open = false;
        this.#add({
          spanId: randomUUID(),
          spanType: type,
          createdAt: startedAt,
          startedAt,
          endedAt: new Date().toISOString(),
          input: written,
          output: this.#write(output),
          error: error === undefined ? null : clean(withoutMedia(messageOf(error)), LONGEST_TEXT),
          resourceId: place?.resourceId ?? null,
          threadId: place?.threadId ?? null,
        });
      },
    };
  }

  async flush(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const spans = this.#ended.splice(0);
    if (spans.length > 0) {
      try {
        this.#storage.addSpans(spans);
      } catch (error) {
        console.warn('[agents] Spans were not stored:', error);
      }
      const { serviceName, exporters = [] } = this.#config;
      this.#exporting = Promise.allSettled([
        this.#exporting,
        ...exporters.map((exporter) =>
          exporter
            .export(serviceName, spans)
            .catch((error) => console.warn('[agents] Spans were not exported:', error)),
        ),
      ]);
    }
    await this.#exporting;
  }

  /** The beginning of the value as JSON: what is cut off anyway costs the run no time. */
  #write(value: unknown): string | null {
    if (value === undefined) return null;
    let room = LONGEST_TEXT;
    const json = jsonWithoutMedia(value, (name, member) => {
      if (room <= 0) return undefined;
      room -= name.length + 1;
      if (Array.isArray(member)) return hideMember(name, member.slice(0, room));
      const shown = hideMember(name, member);
      if (typeof shown !== 'string') return shown;
      const text = clean(shown, room);
      room -= text.length;
      return text;
    });
    return hideKnown(json).slice(0, LONGEST_TEXT);
  }

  #add(span: SpanRow): void {
    this.#ended.push(span);
    if (this.#ended.length >= BATCH) void this.flush();
    else this.#timer ??= setTimeout(() => void this.flush(), BATCH_DELAY_MS).unref();
  }
}

/** The beginning of a text without secrets. A known one that is cut in two could not be found any more. */
function clean(text: string, room: number): string {
  return hideSecrets(hideKnown(text).slice(0, Math.max(room, 0)));
}
