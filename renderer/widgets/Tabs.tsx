import { Tabs as Radix } from 'radix-ui';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import './Tabs.css';

interface TabsProps<Value extends string> {
  value: Value;
  onChange: (value: Value) => void;
  /** The active tab was pressed once more. */
  onAgain?: () => void;
  tabs: readonly { value: Value; label: ReactNode; disabled?: boolean }[];
  label: string;
}

/** The row of tabs alone; the screen shows what belongs to `value`. */
export function Tabs<Value extends string>({ value, onChange, onAgain, tabs, label }: TabsProps<Value>) {
  const list = useRef<HTMLDivElement>(null);
  // The raised box behind the active tab slides to the next one, so it needs to know their places.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs stand elsewhere
  useLayoutEffect(() => {
    const row = list.current;
    if (!row) return;
    const place = () => {
      const active = row.querySelector<HTMLElement>('[data-state="active"]');
      row.style.setProperty('--tl-tab-left', `${active?.offsetLeft ?? 0}px`);
      row.style.setProperty('--tl-tab-width', `${active?.offsetWidth ?? 0}px`);
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(row);
    return () => observer.disconnect();
  }, [value, tabs]);

  return (
    <Radix.Root value={value} onValueChange={(next) => onChange(next as Value)}>
      <Radix.List ref={list} className="tl-tabs" aria-label={label}>
        {tabs.map((tab) => (
          <Radix.Trigger
            key={tab.value}
            value={tab.value}
            disabled={tab.disabled}
            className="tl-tabs__tab"
            // By the time of the click another one is active already.
            onMouseDown={() => tab.value === value && onAgain?.()}
            onKeyDown={({ key }) => tab.value === value && /^(Enter| )$/.test(key) && onAgain?.()}
            // The kit would name a panel of its own, which is not there.
            aria-controls={undefined}
          >
            {tab.label}
          </Radix.Trigger>
        ))}
      </Radix.List>
    </Radix.Root>
  );
}
