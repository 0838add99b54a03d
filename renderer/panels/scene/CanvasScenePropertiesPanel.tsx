/*
 * Edits the text of a scene node and offers a button that continues it in a new AI text node.
 * Typing goes straight into the node's data through onUpdate, with no draft kept here. The button
 * works on the canvas store instead: it adds a child of this node and then selects it.
 */
import { Plus } from 'lucide-react';
import { useTranslation } from '../../language';
import { useCanvasStore } from '../../stores';
import { Button, TextArea } from '../../widgets';
import { FormLabel } from '../fields';
import { NodePanelFrame } from '../frame/NodePanelFrame';
import type { NodePanelProps } from '../panelTypes';
import './scenePanels.css';

/** A sheet of text on the canvas. */
export function CanvasScenePropertiesPanel(props: NodePanelProps<'canvasScene'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.scene.${key}`);

  /** It takes the text of the scene along, and its panel comes in place of this one. */
  function addAiText(): void {
    // Read at the moment of the click, so the panel does not subscribe to the canvas and redraw
    // with it.
    const { addNode, choose } = useCanvasStore.getState();
    const id = addNode({ kind: 'aiText', parentId: nodeId, data: { label: t('canvas.aiText.title') } });
    // Without an id there is nothing to select, so the selection and this panel stay as they are.
    if (id) choose([id], { opensPanel: true });
  }

  return (
    <NodePanelFrame
      node={props}
      label={text('properties')}
      placeholder={text('labelPlaceholder')}
      foot={
        <Button size="main" className="scene-panel__add" onClick={addAiText}>
          <Plus size={16} />
          {text('addAiText')}
        </Button>
      }
    >
      <section className="scene-panel__content">
        <FormLabel>{text('content')}</FormLabel>
        <TextArea
          value={data.content ?? ''}
          aria-label={text('content')}
          placeholder={text('contentPlaceholder')}
          onChange={({ target }) => onUpdate({ content: target.value })}
        />
      </section>
    </NodePanelFrame>
  );
}
