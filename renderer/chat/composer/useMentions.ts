/*
 * Turns the mention being typed at the caret into a filtered list of pipeline agents with one
 * active entry. The caller reports caret moves through onCursorChange, passes keys through
 * onKeyDown, and gets the finished text back through write. The query state steers it all: while
 * it is undefined no mention is open, the list is empty and keys pass untouched.
 */
import { type KeyboardEvent, type RefObject, useId, useState } from 'react';
import { getPipelineStages } from '../../../common/pipeline';
import { useTranslation } from '../../language';
import { getMentionQueryAtCaret } from '../../stores';
import type { MentionOption } from './MentionPopover';

interface MentionsOptions {
  box: RefObject<HTMLTextAreaElement | null>;
  pipelineKind?: string;
  /** Puts a text into the box, with the caret at this place. */
  write: (text: string, caret: number) => void;
}

/** Offers the agents of a pipeline while one is being mentioned. */
export function useMentions({ box, pipelineKind, write }: MentionsOptions) {
  const { t } = useTranslation();
  const id = useId();
  const [query, setQuery] = useState<string>();
  const [activeIndex, setActiveIndex] = useState(0);

  const wanted = query?.toLowerCase() ?? '';
  const options =
    query === undefined
      ? []
      : getPipelineStages(pipelineKind)
          .filter(({ agentId }) => agentId !== 'orchestrator')
          .map(({ agentId, stageId, stepName, labelKey }) => ({
            agentId,
            stageId,
            stepName,
            label: t(labelKey),
          }))
          .filter(({ agentId, stepName, label }) =>
            [agentId, stepName, label].some((text) => text.toLowerCase().includes(wanted)),
          );

  function onCursorChange(caret: number): void {
    const next = getMentionQueryAtCaret(box.current?.value ?? '', caret);
    // The same query keeps the active entry. A new one can shorten the list, so the choice goes
    // back to the top.
    if (next === query) return;
    setQuery(next);
    setActiveIndex(0);
  }

  function select({ agentId }: MentionOption): void {
    const { value = '', selectionStart = 0 } = box.current ?? {};
    const at = value.slice(0, selectionStart).lastIndexOf('@');
    setQuery(undefined);
    if (at < 0) return;
    const before = `${value.slice(0, at)}@${agentId} `;
    write(before + value.slice(selectionStart), before.length);
  }

  /** Keys that belong to the list, while it shows. */
  function onKeyDown(event: KeyboardEvent): void {
    const { key, metaKey, ctrlKey } = event;
    if (options.length === 0) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    // Wraps at both ends: of 3 options, up from 0 gives (0 - 1 + 3) % 3 = 2, and down from 2 gives
    // 0.
    if (step) setActiveIndex((activeIndex + step + options.length) % options.length);
    else if (key === 'Enter' && !metaKey && !ctrlKey) select(options[activeIndex] ?? options[0]!);
    else if (key === 'Escape') setQuery(undefined);
    else return;
    // Reached only by keys handled above. Without it Enter would also break the line and the
    // arrows would move the caret.
    event.preventDefault();
  }

  return { id, options, activeIndex, setActiveIndex, onCursorChange, onKeyDown, select };
}
