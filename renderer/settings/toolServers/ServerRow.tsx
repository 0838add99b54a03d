import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { Badge, joinClassNames } from '../../widgets';
import './ServerRow.css';

/** "absent": it is not set up yet, which is no failure. */
export type ServerSign = 'connected' | 'connecting' | 'failed' | 'off' | 'absent';

const SIGNS: Record<ServerSign, { tone: string; textKey: string }> = {
  connected: { tone: 'success', textKey: 'tray.mcpServerStatus.connected' },
  connecting: { tone: 'accent', textKey: 'tray.mcpServerStatus.connecting' },
  failed: { tone: 'danger', textKey: 'tray.mcpServerStatus.error' },
  off: { tone: 'plain', textKey: 'tray.mcpServerStatus.disconnected' },
  absent: { tone: 'hollow', textKey: 'tray.mcpServerStatus.disconnected' },
};

interface ServerRowProps {
  sign: ServerSign;
  name: string;
  badge?: string;
  /** Its state, or its address, which keeps to one line. */
  text: ReactNode;
  actions?: ReactNode;
  control: ReactNode;
  /** What it said last, word for word. */
  lastWords?: string;
  /** Opens under it, in its full width. */
  children?: ReactNode;
}

/** One tool server in the list: its state at the left, its switch at the right. */
export function ServerRow(props: ServerRowProps) {
  const { t } = useTranslation();
  const { tone, textKey } = SIGNS[props.sign];
  return (
    <article className="server" aria-label={props.name}>
      <i className={joinClassNames('tl-dot', `tl-dot--${tone}`)} role="img" aria-label={t(textKey)} />
      <div>
        <h3>
          {props.name} {props.badge && <Badge>{props.badge}</Badge>}
        </h3>
        {props.text}
      </div>
      <div className="server__actions">{props.actions}</div>
      {props.control}
      {props.lastWords && <Lines>{props.lastWords}</Lines>}
      {props.children && <div className="server__more">{props.children}</div>}
    </article>
  );
}

/** Of many last words, the very last say most. */
function showEnd(box: HTMLElement | null): void {
  if (box) box.scrollTop = box.scrollHeight;
}

/** What a program wrote. It scrolls, also by keyboard. */
export function Lines({ isPlain, children }: { isPlain?: boolean; children: ReactNode }) {
  return (
    <pre
      ref={isPlain ? undefined : showEnd}
      className={joinClassNames('server__words', isPlain && 'server__words--plain')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a box that scrolls must be reached by keyboard
      tabIndex={0}
    >
      {children}
    </pre>
  );
}
