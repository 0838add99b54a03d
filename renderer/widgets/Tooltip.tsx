import { Tooltip as Radix } from 'radix-ui';
import { type ReactElement, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import './Tooltip.css';

/** Wraps one element; needs the `Tooltips` provider above it, which the page's root mounts. */
export function Tooltip({ text, children }: { text: string; children: ReactElement }) {
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    if (!isOpen) return;
    // Escape is meant for the dialog or page under it, and would else only take the tooltip away. So it goes first.
    const leave = ({ key }: KeyboardEvent) => key === 'Escape' && flushSync(() => setOpen(false));
    window.addEventListener('keydown', leave, { capture: true });
    return () => window.removeEventListener('keydown', leave, { capture: true });
  }, [isOpen]);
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
