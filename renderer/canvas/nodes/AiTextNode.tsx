import { useTranslation } from '../../language';
import { NodeSign } from '../../panels';
import { MarkdownView } from '../../widgets';
import { canvasNode } from '../parts/canvasNode';
import { NodeFrame, NodeLight, NodeMark } from '../parts/NodeFrame';

export const AiTextNode = canvasNode<'aiText'>(({ data: { label, status, resultText }, selected }) => {
  const { t } = useTranslation();
  const isWorking = status === 'generating';
  const hasText = !isWorking && resultText.trim() !== '';
  return (
    <NodeFrame
      kind="aiText"
      className="canvas-node--ai-text"
      selected={selected}
      status={isWorking ? status : undefined}
      least={{ width: 200, height: 100 }}
    >
      {!hasText && <NodeMark kind="aiText" name={label} />}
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
      ) : (
        <div className="sheet sheet--idle" role="img" aria-label={t('canvas.ready')}>
          <NodeSign kind="aiText" size={28} />
        </div>
      )}
    </NodeFrame>
  );
});
