import { useEffect, useRef, useState } from 'react';
import type { Canvas, CanvasTemplateSummary } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import {
  TEMPLATE_MEDIA_LAST_MS,
  useCanvasShareStore,
  useMarketTemplates,
  useTemplateStrip,
} from '../../stores';

/** Between two requests for a new address. */
const LEAST_MS = 60_000;

interface OpenTemplate {
  /** Known at once when the user comes from a list. */
  summary?: CanvasTemplateSummary;
  canvas?: Canvas;
  error?: string;
}

interface Renewals {
  /** When the film could not be loaded. */
  renewFilm: () => void;
  /** Before the canvas is looked at. */
  renewCanvas: () => void;
}

/** The template of a page's address. What still comes of another one is dropped. */
export function useTemplate(shareId: string | undefined): OpenTemplate & Renewals {
  const [template, setTemplate] = useState<OpenTemplate & { id?: string }>({});
  const shown = useRef(shareId);
  shown.current = shareId;
  const renewedAt = useRef(0);
  /** Since when the media of the canvas have their addresses. */
  const signedAt = useRef(0);

  /** `isNewer` takes the new addresses; else the film that plays goes on. */
  async function load(id: string, isNewer: boolean): Promise<void> {
    const startedAt = Date.now();
    try {
      const { summary, nodes, edges } = await useCanvasShareStore.getState().getTemplateDetail(id);
      if (shown.current !== id) return;
      signedAt.current = startedAt;
      setTemplate((known) => ({
        id,
        summary: isNewer || !known.summary?.coverUrl ? summary : known.summary,
        canvas: { nodes, edges },
      }));
    } catch (failure) {
      if (shown.current === id && !isNewer) setTemplate({ id, error: explain(failure) });
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each template
  useEffect(() => {
    renewedAt.current = 0;
    if (!shareId) return setTemplate({ error: t('canvasTemplateMarket.notFound') });
    setTemplate({ id: shareId, summary: findListed(shareId) });
    void load(shareId, false);
  }, [shareId]);

  return {
    // Until the effect has run it is still the one before.
    ...(template.id === shareId ? template : {}),
    /** Its address may have ended. A film that is broken stays so. */
    renewFilm() {
      if (!shareId || Date.now() - renewedAt.current < LEAST_MS) return;
      renewedAt.current = Date.now();
      void load(shareId, true);
    },
    renewCanvas() {
      const hasEnded = template.canvas && Date.now() - signedAt.current > TEMPLATE_MEDIA_LAST_MS;
      if (shareId && hasEnded) void load(shareId, true);
    },
  };
}

function findListed(id: string): CanvasTemplateSummary | undefined {
  const lists = [useTemplateStrip.getState(), useMarketTemplates.getState()];
  return lists.flatMap(({ pages }) => pages.flat()).find((item) => item.id === id);
}

function explain(failure: unknown): string {
  const reason = messageOf(failure, '');
  return reason && reason !== 'Not found' ? reason : t('canvasTemplateMarket.notFound');
}
