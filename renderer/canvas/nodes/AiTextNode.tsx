/*
 * Draws an aiText node as a sheet that shows the text, work in progress, a failure or an idle
 * sign, in that order of precedence.
 */
import { useTranslation } from '../../language';
import { NodeSign } from '../../panels';
import { MarkdownView } from '../../widgets';
import { canvasNode } from '../parts/canvasNode';
import { NodeFailure, NodeFrame, NodeLight, NodeMark } from '../parts/NodeFrame';

export const AiTextNode = canvasNode<'aiText'>(({ data, selected }) => {
  const { t } = useTranslation();
  const { label, status, resultText } = data;
  const failure = data.errorMessage?.trim();
  const isWorking = status === 'generating';
  // Text from an earlier run is hidden during a new one, and text of blanks alone counts as none.
  const hasText = !isWorking && resultText.trim() !== '';
  // With status 'error' and older text present, this is false: the text stays, the frame gets no
  // status, and the failure message becomes the title of a warning in the mark. With no text, the
  // sheet itself shows the failure, using a general text if there is no message.
  const hasFailed = status === 'error' && !hasText;
  return (
    <NodeFrame
      kind="aiText"
      className="canvas-node--ai-text"
      selected={selected}
      status={hasFailed || isWorking ? status : undefined}
      least={{ width: 200, height: 100 }}
    >
      <NodeMark
        kind="aiText"
        name={label}
        {...(hasText &&
          failure && { text: t('canvas.aiVideo.previousResult'), isWarning: true, title: failure })}
      />
      {hasText ? (
        <div className="sheet">
          <span className="sheet__pen">
            <NodeSign kind="aiText" size={20} />
          </span>
          <MarkdownView content={resultText} />
        </div>
      ) : isWorking ? (
        <div className="sheet sheet--idle">
          <NodeLight label={t('canvas.aiText.generating')} />
        </div>
      ) : hasFailed ? (
        <div className="sheet sheet--idle">
          <NodeFailure reason={failure || t('canvas.aiText.error')} />
        </div>
      ) : (
        <div className="sheet sheet--idle" role="img" aria-label={t('canvas.ready')}>
          <NodeSign kind="aiText" size={28} />
        </div>
      )}
    </NodeFrame>
  );
});
