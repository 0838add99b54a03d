import { RowsInSight, Thumbnail } from '../../../widgets';
import './MentionList.css';

export interface MentionOption {
  key: string;
  label: string;
  pictureUrl?: string;
}

const ROW_HEIGHT = 40;

interface MentionListProps<Option> {
  /** Entries are "<id>-option-<position>". */
  id: string;
  label: string;
  options: readonly Option[];
  /** The position of the entry that Enter takes. */
  active: number;
  onActive(position: number): void;
  onChoose(option: Option): void;
  /** Shown when there are no options. */
  emptyText: string;
}

/** What an "@" that is being typed may mean. The field keeps the focus and the keys. */
export function MentionList<Option extends MentionOption>(props: MentionListProps<Option>) {
  const { id, label, options, active, onActive, onChoose, emptyText } = props;
  return (
    <div id={id} role="listbox" aria-label={label} className="mention-choices">
      <RowsInSight rows={options} keyOf={({ key }) => key} height={ROW_HEIGHT} active={active}>
        {(option, position) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the keys
          // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field
          <div
            id={`${id}-option-${position}`}
            ref={position === active ? showInList : undefined}
            role="option"
            aria-selected={position === active}
            data-highlighted={position === active || undefined}
            className="tl-menu__item"
            onPointerMove={() => onActive(position)}
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => onChoose(option)}
          >
            <span className="mention-choices__picture">
              {option.pictureUrl && <Thumbnail url={option.pictureUrl} width={32} />}
            </span>
            <span className="tl-one-line">{option.label}</span>
          </div>
        )}
      </RowsInSight>
      {options.length === 0 && <p>{emptyText}</p>}
    </div>
  );
}

function showInList(entry: HTMLElement | null): void {
  entry?.scrollIntoView({ block: 'nearest' });
}
