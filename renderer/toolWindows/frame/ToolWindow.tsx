import { type DragEvent, type ReactNode, useState } from 'react';
import { TOOL_WINDOWS, type ToolRoute } from '../../../common/toolWindows';
import { useTranslation } from '../../language';
import './ToolWindow.css';

interface ToolWindowProps {
  /** The window's row in `TOOL_WINDOWS`: its name stands at the top. */
  route: ToolRoute;
  /** Small buttons beside the name. */
  actions?: ReactNode;
  /** What goes in: the source, fields, jobs and their progress. */
  input: ReactNode;
  /** Over the result: an `h2`, then its facts. Without it the result has the whole height. */
  head?: ReactNode;
  /** What can be done with the result. The press of the size "main" stands at the right. */
  foot?: ReactNode;
  /** Takes files that are dropped anywhere on the window, by their paths. */
  onFiles?: (paths: string[]) => void;
  /** What comes out. */
  children: ReactNode;
}

/** The frame of all tool windows. A new tool brings fields, a result and nothing else. */
export function ToolWindow({ route, actions, input, head, foot, onFiles, children }: ToolWindowProps) {
  const { language } = useTranslation();
  const [isOver, setIsOver] = useState(false);

  const drop = onFiles && {
    onDragOver(event: DragEvent) {
      if (!event.dataTransfer.types.includes('Files')) return;
      event.preventDefault();
      setIsOver(true);
    },
    onDragLeave: () => setIsOver(false),
    onDrop(event: DragEvent) {
      event.preventDefault();
      setIsOver(false);
      const paths = [...event.dataTransfer.files].map(appBridge.file.getPathForFile).filter(Boolean);
      if (paths.length > 0) onFiles(paths);
    },
  };

  return (
    <main className="tool-window" data-over={isOver || undefined} {...drop}>
      <header className="tool-window__title">
        <h1>{TOOL_WINDOWS[route].title[language]}</h1>
        {actions}
      </header>
      {head && <header className="tool-window__head">{head}</header>}
      <div className="tool-window__input">{input}</div>
      <div className="tool-window__result">{children}</div>
      {foot && <footer className="tool-window__foot">{foot}</footer>}
    </main>
  );
}
