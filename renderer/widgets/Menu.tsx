import { Check } from 'lucide-react';
import { DropdownMenu as Radix, ContextMenu as RadixContext } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { joinClassNames } from './joinClassNames';
import './Menu.css';

export type MenuEntry =
  | {
      label: string;
      /** Tells entries of the same label apart. */
      key?: string;
      icon?: ReactNode;
      /** Stands at the end of the row. */
      hint?: ReactNode;
      danger?: boolean;
      disabled?: boolean;
      /** For choices: whether this is the one that holds. */
      checked?: boolean;
      onSelect: () => void;
    }
  | { heading: string }
  | 'separator';

/** A menu that opens from a button. */
export function Menu({
  id,
  trigger,
  entries,
  align = 'start',
  onOpenChange,
  onClosed,
}: {
  id?: string;
  trigger: ReactElement;
  entries: MenuEntry[];
  align?: 'start' | 'end';
  onOpenChange?: (open: boolean) => void;
  /** Puts the focus elsewhere than back on the button. */
  onClosed?: () => void;
}) {
  return (
    <Radix.Root onOpenChange={onOpenChange}>
      <Radix.Trigger asChild {...(id && { 'aria-controls': id })}>
        {trigger}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          {...(id && { id })}
          className="tl-menu"
          align={align}
          sideOffset={4}
          collisionPadding={8}
          onCloseAutoFocus={
            onClosed &&
            ((event) => {
              event.preventDefault();
              onClosed();
            })
          }
        >
          {rows(entries, Radix, 'tl-menu__item')}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** A menu that opens with the second mouse button (or the menu key) on the wrapped element. */
export function ContextMenu({ children, entries }: { children: ReactElement; entries: MenuEntry[] }) {
  return (
    <RadixContext.Root>
      <RadixContext.Trigger asChild>{children}</RadixContext.Trigger>
      <RadixContext.Portal>
        <RadixContext.Content className="tl-menu" collisionPadding={8}>
          {rows(entries, RadixContext, 'tl-context-menu__item')}
        </RadixContext.Content>
      </RadixContext.Portal>
    </RadixContext.Root>
  );
}

function rows(entries: MenuEntry[], kit: typeof Radix | typeof RadixContext, itemClass: string): ReactNode {
  return entries.map((entry, index) => {
    if (entry === 'separator') {
      // biome-ignore lint/suspicious/noArrayIndexKey: separators have no other name
      return <kit.Separator key={`separator-${index}`} className="tl-menu__separator" />;
    }
    if ('heading' in entry) {
      // A menu without anything to choose still needs an entry, or nobody hears why.
      if (entries.length === 1) {
        return (
          <kit.Item key={entry.heading} disabled className="tl-menu__label">
            {entry.heading}
          </kit.Item>
        );
      }
      return (
        <kit.Label key={entry.heading} className="tl-menu__label">
          {entry.heading}
        </kit.Label>
      );
    }
    const { label, key = label, icon, hint, danger, disabled, checked, onSelect } = entry;
    const row = {
      className: joinClassNames(itemClass, danger && 'tl-menu__item--danger'),
      disabled,
      onSelect,
      children: (
        <>
          {icon}
          <span className="tl-one-line">{label}</span>
          {hint && <span className="tl-menu__hint">{hint}</span>}
          {checked && <Check size={16} className="tl-menu__tick" />}
        </>
      ),
    };
    return checked === undefined ? (
      <kit.Item key={key} {...row} />
    ) : (
      <kit.CheckboxItem key={key} checked={checked} {...row} />
    );
  });
}
