import { Tooltip as Radix } from 'radix-ui';
import type { ReactElement } from 'react';

/** Wraps one element; needs the `Tooltips` provider above it, which the page's root mounts. */
export function Tooltip({ text, children }: { text: string; children: ReactElement }) {
  if (!text) return children;
  return (
    <Radix.Root>
      <Radix.Trigger asChild>{children}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content className="tl-tooltip" sideOffset={6} collisionPadding={8}>
          {text}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

export const Tooltips = Radix.Provider;
