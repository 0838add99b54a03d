import { DropdownMenu as Radix, ContextMenu as RadixContext } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';

export type MenuEntry =
  | { label: string; icon?: ReactNode; danger?: boolean; disabled?: boolean; onSelect: () => void }
  | 'separator';

/** A menu that opens from a button. */
export function Menu({
  trigger,
  entries,
  align = 'start',
}: {
  trigger: ReactElement;
  entries: MenuEntry[];
  align?: 'start' | 'end';
}) {
  return (
    <Radix.Root>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content className="tl-menu" align={align} sideOffset={4} collisionPadding={8}>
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
  return entries.map((entry, index) =>
    entry === 'separator' ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: separators have no other name
      <kit.Separator key={`separator-${index}`} className="tl-menu__separator" />
    ) : (
      <kit.Item
        key={entry.label}
        className={`${itemClass} ${entry.danger ? 'tl-menu__item--danger' : ''}`}
        disabled={entry.disabled}
        onSelect={entry.onSelect}
      >
        {entry.icon}
        {entry.label}
      </kit.Item>
    ),
  );
}
