import type { ReactNode } from 'react';

interface ToolDropProps {
  icon: ReactNode;
  title: string;
  /** Which files it takes. */
  text?: string;
  onClick: () => void;
}

/** An input that is missing asks for itself where the result will be. Dropped files reach the whole window. */
export function ToolDrop({ icon, title, text, onClick }: ToolDropProps) {
  return (
    <button type="button" className="tool-drop tl-hollow" onClick={onClick}>
      {icon}
      <strong>{title}</strong>
      {text && <span>{text}</span>}
    </button>
  );
}
