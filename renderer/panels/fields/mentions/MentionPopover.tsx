import { Popover } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { MentionList, type MentionOption } from './MentionList';
import './MentionPopover.css';

interface MentionChoice {
  /** What has been typed after the "@"; undefined while nothing is. */
  query: string | undefined;
  options: readonly MentionOption[];
  onChoose(option: MentionOption): void;
  onLeave(): void;
}

/** What an "@" may mean, and the one entry that Enter takes. */
export function useMentionChoice({ query, options, onChoose, onLeave }: MentionChoice) {
  const [turned, setTurned] = useState({ query, position: 0 });
  // Another query begins at the top.
  if (turned.query !== query) setTurned({ query, position: 0 });
  const active = Math.max(0, Math.min(turned.position, options.length - 1));
  const turnTo = (position: number) => setTurned({ query, position });
  return {
    isOpen: query !== undefined,
    options,
    active,
    onActive: turnTo,
    onChoose,
    /** Keys belong to the list while it shows. Answers whether this one did. */
    steer(key: string): boolean {
      if (query === undefined) return false;
      const step = { ArrowDown: 1, ArrowUp: -1 }[key];
      if (key === 'Escape') onLeave();
      else if (options.length === 0) return false;
      else if (step) turnTo((active + step + options.length) % options.length);
      else if (key === 'Enter' || key === 'Tab') onChoose(options[active]!);
      else return false;
      return true;
    },
  };
}

interface MentionPopoverProps {
  choice: ReturnType<typeof useMentionChoice>;
  /** Entries are "<id>-option-<position>". */
  id: string;
  label: string;
  emptyText: string;
  /** The field; the list stands over it. */
  children: ReactNode;
}

export function MentionPopover({ choice, id, label, emptyText, children }: MentionPopoverProps) {
  const { isOpen, options, active, onActive, onChoose } = choice;
  return (
    <Popover.Root open={isOpen}>
      <Popover.Anchor asChild>{children}</Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          className="tl-menu mention-popover"
          side="top"
          sideOffset={4}
          collisionPadding={8}
          // The user goes on typing in the field.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          <MentionList
            id={id}
            label={label}
            options={options}
            active={active}
            onActive={onActive}
            onChoose={onChoose}
            emptyText={emptyText}
          />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
