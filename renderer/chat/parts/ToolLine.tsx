import { ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';

interface ToolLineProps {
  icon: ReactNode;
  label: ReactNode;
  /** Behind the words. */
  state?: ReactNode;
  /** Made when the line is opened. */
  children: () => ReactNode;
}

/** A few faint words on what happened, which open to tell all of it. */
export function ToolLine({ icon, label, state, children }: ToolLineProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <details className="tool-line" onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary>
        {icon}
        <span className="tl-one-line">{label}</span>
        {state}
        <ChevronRight size={12} className="tool-line__fold" />
      </summary>
      {isOpen && <div className="tool-line__rows">{children()}</div>}
    </details>
  );
}
