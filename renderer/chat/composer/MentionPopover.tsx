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
  return (
    <div id={id} className="tl-menu mention-list" role="listbox" aria-label={t('chat.mentionAgent')}>
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the text box has the keys
        // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the text box
        <div
          key={option.stageId}
          id={`${id}-${index}`}
          ref={index === activeIndex ? showInList : undefined}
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

function showInList(entry: HTMLElement | null): void {
  entry?.scrollIntoView({ block: 'nearest' });
}
