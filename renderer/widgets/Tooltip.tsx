import { Tooltip as Radix } from 'radix-ui';
import { type ReactElement, useState } from 'react';
import './Tooltip.css';

/** Wraps one element; needs the `Tooltips` provider above it, which the page's root mounts. */
export function Tooltip({ text, children }: { text: string; children: ReactElement }) {
  const [isOpen, setOpen] = useState(false);
  if (!text) return children;
  return (
    <Radix.Root open={isOpen} onOpenChange={setOpen}>
      {/* The button of a menu keeps its press to itself, and the tooltip would stay over the menu. */}
      <Radix.Trigger asChild onPointerDownCapture={() => setOpen(false)}>
        {children}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content className="tl-tooltip" sideOffset={6} collisionPadding={8}>
          {text}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

export const Tooltips = Radix.Provider;
