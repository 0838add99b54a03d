/*
 * Draws a canvasScene node as a sheet with its label and the start of its Markdown text, or a sign
 * when both are blank.
 */
import { NodeSign } from '../../panels';
import { MarkdownView } from '../../widgets';
import { canvasNode } from '../parts/canvasNode';
import { NodeFrame } from '../parts/NodeFrame';

/**
 * Limits how much Markdown a node has to render, counted in UTF-16 units.
 */
const SHOWN_LENGTH = 300;

export const CanvasSceneNode = canvasNode<'canvasScene'>(({ data: { label, content = '' }, selected }) => {
  // A text of 300 units stays whole; one of 301 is cut to 300 and gets an ellipsis. The label is
  // left out when the first line is a Markdown heading that contains it, as "# Harbour at dawn"
  // does for "Harbour".
  const text = content.length > SHOWN_LENGTH ? `${content.slice(0, SHOWN_LENGTH)}…` : content;
  // Many scenes begin with their own name.
  const isNamed = /^#{1,6}\s/.test(text) && text.split('\n', 1)[0]!.includes(label.trim());
  return (
    <NodeFrame
      kind="canvasScene"
      className="canvas-node--scene"
      selected={selected}
      least={{ width: 200, height: 60 }}
    >
      {label.trim() || text.trim() ? (
        <div className="sheet">
          {label.trim() && !isNamed && <h4>{label}</h4>}
          {text.trim() && <MarkdownView content={text} />}
        </div>
      ) : (
        <div className="sheet sheet--idle">
          <NodeSign kind="canvasScene" size={28} />
        </div>
      )}
    </NodeFrame>
  );
});
