import { Sparkles } from 'lucide-react';
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useRef,
  useState,
} from 'react';
import type { CanvasNodeStatus } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { Button, isEditableTarget, Notice, Tabs, Tooltip } from '../../widgets';
import { NodePanelFrame } from './NodePanelFrame';
import { Waiting } from './Waiting';
import './GenerationPanel.css';

/** What starts the work of a node. */
export interface PanelAction {
  label: string;
  /** While the work goes on; "..." at its end moves. */
  busyLabel: string;
  /** Whether all is there that the work needs. */
  isReady: boolean;
  /** What is missing. */
  hint?: string;
  /** Done in place of ordering the node with `onGenerate()`. */
  onStart?(): unknown;
  /** "Retry" can be pressed even when not all is there. */
  canAlwaysRetry?: boolean;
  /** The button itself reads "Retry" after a failure: no second one is needed. */
  isRetry?: boolean;
  /** Ends the work. */
  onCancel?(): unknown;
}

interface GenerationPanelProps {
  /** The props of the panel itself do. */
  node: {
    nodeId: string;
    data: { label: string; status: CanvasNodeStatus; errorMessage?: string | null };
    onUpdate(patch: { label: string }): void;
    onGenerate(): Promise<boolean>;
  };
  /** What the panel is, for those who do not see it. */
  label: string;
  /** What stands in the title while the node has no name. */
  placeholder: string;
  tabNames?: { prompt: string; result: string };
  /** What the node has made. Without it there are no tabs. */
  result?: ReactNode;
  action: PanelAction;
  /** Whoever opens a finished node sees what it has made. */
  opensWithResult?: boolean;
  /** A new result waits behind its tab. */
  staysWithForm?: boolean;
  /** Starts the work from the result as well. */
  againLabel?: string;
  /**
   * Stands before the reason when a further try has failed and the old result is still there. "" when the form itself
   * tells it.
   */
  againFailed?: string;
  /** The form. */
  children: ReactNode;
}

/**
 * The panel of a node that makes something: its form, what it has made, and one button that starts the work, with the
 * reason of a failure right above it. A new result opens by itself, but never under the hands of somebody who types.
 */
export function GenerationPanel(props: GenerationPanelProps) {
  const { node, label, placeholder, tabNames, result, action, againLabel, children } = props;
  const { staysWithForm } = props;
  const { t } = useTranslation();
  const { againFailed = t('canvas.aiVideo.regenFailed') } = props;
  const { status, errorMessage } = node.data;
  const isBusy = status === 'generating';
  const [chosenTab, setTab] = useState<'prompt' | 'result'>(
    props.opensWithResult && status === 'done' ? 'result' : 'prompt',
  );
  const tab = result ? chosenTab : 'prompt';

  const panel = useRef<HTMLElement>(null);
  const hasTyped = useRef(false);
  // After a failure the old result is still there, which is no news.
  const isDone = status === 'done' && Boolean(result) && !errorMessage;
  const wasDone = useRef(isDone);
  useEffect(() => {
    const isNews = isDone && !wasDone.current;
    wasDone.current = isDone;
    const { activeElement } = document;
    const isTyping =
      hasTyped.current && panel.current?.contains(activeElement) && isEditableTarget(activeElement);
    if (isNews && !isTyping && !staysWithForm) setTab('result');
  }, [isDone, staysWithForm]);

  function start(): void {
    if (isBusy) return;
    hasTyped.current = false;
    setTab('prompt');
    if (action.onStart) action.onStart();
    else void node.onGenerate();
  }
  /** The second half of a double click is no second wish. */
  function startByClick({ detail }: MouseEvent): void {
    if (detail <= 1) start();
  }
  function startByKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, repeat, target, nativeEvent } = event;
    if (key !== 'Enter' || nativeEvent.isComposing || !isOfPanel(event)) return;
    // Nor is a key that is held down.
    if (repeat && !isEditableTarget(target)) event.preventDefault();
    if ((ctrlKey || metaKey) && !repeat && tab === 'prompt' && action.isReady) start();
  }

  const hasFailed = status === 'error' && errorMessage && tab === 'prompt';
  return (
    <NodePanelFrame
      ref={panel}
      onInput={(event) => {
        if (isOfPanel(event)) hasTyped.current = true;
      }}
      onKeyDown={startByKey}
      node={node}
      label={label}
      placeholder={placeholder}
      tabs={
        result &&
        tabNames && (
          <Tabs
            label={label}
            value={tab}
            onChange={setTab}
            tabs={[
              { value: 'prompt', label: tabNames.prompt },
              { value: 'result', label: tabNames.result },
            ]}
          />
        )
      }
      foot={
        tab === 'prompt' ? (
          <>
            {hasFailed && (
              <div className="generation-panel__failure">
                <Notice tone="danger">{errorMessage}</Notice>
                {!action.isRetry && (
                  <Button
                    size="large"
                    disabled={!action.isReady && !action.canAlwaysRetry}
                    onClick={startByClick}
                  >
                    {t('common.retry')}
                  </Button>
                )}
              </div>
            )}
            <Tooltip text={(!isBusy && !action.isReady && action.hint) || ''}>
              <span className="generation-panel__main">
                <Button
                  tone="primary"
                  size="main"
                  disabled={isBusy || !action.isReady}
                  onClick={startByClick}
                >
                  <Sparkles size={16} />
                  {isBusy ? <Waiting text={action.busyLabel} /> : action.label}
                </Button>
              </span>
            </Tooltip>
            {isBusy && action.onCancel && (
              <Button size="large" onClick={() => void action.onCancel?.()}>
                {t('common.cancel')}
              </Button>
            )}
          </>
        ) : (
          againLabel && (
            <Button size="large" disabled={isBusy} onClick={startByClick}>
              {againLabel}
            </Button>
          )
        )
      }
    >
      {againFailed && errorMessage && !isBusy && !hasFailed && (result || status === 'done') && (
        <Notice tone="warning">
          <span>
            {againFailed}
            <br />
            {errorMessage}
          </span>
        </Notice>
      )}
      {tab === 'result' ? result : children}
    </NodePanelFrame>
  );
}

/** What most nodes call the same among their own texts. */
export function panelTexts(
  text: (key: string) => string,
): Pick<GenerationPanelProps, 'label' | 'placeholder' | 'tabNames'> {
  return {
    label: text('properties'),
    placeholder: text('labelPlaceholder'),
    tabNames: { prompt: text('prompt'), result: text('result') },
  };
}

/** React also hands a panel what happens in its dialogs, though they lie elsewhere on the page. */
function isOfPanel({ currentTarget, target }: SyntheticEvent): boolean {
  return currentTarget.contains(target as Node);
}
