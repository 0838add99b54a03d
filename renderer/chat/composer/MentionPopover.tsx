import { useEffect, useRef } from 'react';
import { useTranslation } from '../../language';
import { StageIcon } from '../StageIcon';

export interface MentionOption {
  agentId: string;
  /** An agent may work two stages. */
  stageId: string;
  label: string;
}

interface MentionPopoverProps {
  id: string;
  options: readonly MentionOption[];
  activeIndex: number;
  onSelect: (option: MentionOption) => void;
  onHover: (index: number) => void;
}

/** The agents whom the user may mean by the "@" that is being typed. The text box keeps the focus and the keys. */
export function MentionPopover({ id, options, activeIndex, onSelect, onHover }: MentionPopoverProps) {
  const { t } = useTranslation();
  const list = useRef<HTMLDivElement>(null);
  // Not when the list opens: that would lay the page out once more for the key.
  const shownIndex = useRef(activeIndex);
  useEffect(() => {
    if (shownIndex.current === activeIndex) return;
    shownIndex.current = activeIndex;
    list.current?.children[activeIndex]?.scrollIntoView({ block: 'nearest' });
  }, [activeIndex]);
  return (
    <div
      ref={list}
      id={id}
      className="tl-menu mention-list"
      role="listbox"
      aria-label={t('chat.mentionAgent')}
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the text box has the keys
        // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the text box
        <div
          key={option.stageId}
          id={`${id}-${index}`}
          role="option"
          aria-selected={index === activeIndex}
          data-highlighted={index === activeIndex || undefined}
          className="tl-menu__item"
          onPointerMove={() => onHover(index)}
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => onSelect(option)}
        >
          <StageIcon stageId={option.stageId} />
          <span className="tl-one-line">{option.label}</span>
          <span className="tl-menu__hint">@{option.agentId}</span>
        </div>
      ))}
    </div>
  );
}
