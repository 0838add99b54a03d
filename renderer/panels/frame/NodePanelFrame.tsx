import { Undo2 } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { NodeIdCopyButton } from '../../editors';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';
import { PanelFrame, PanelTitle } from './PanelFrame';

interface NodePanelFrameProps extends Omit<ComponentProps<typeof PanelFrame>, 'lead' | 'title'> {
  /** The props of the panel itself do. */
  node: { nodeId: string; data: { label: string }; onUpdate(patch: { label: string }): void };
  /** What stands in the title while the node has no name. */
  placeholder: string;
}

/** A panel with the head of a node: copy its id, name it, take the old name back, close. */
export function NodePanelFrame({ node, placeholder, actions, ...rest }: NodePanelFrameProps) {
  const { t } = useTranslation();
  const { nodeId, data, onUpdate } = node;
  const [firstLabel] = useState(data.label);
  return (
    <PanelFrame
      lead={<NodeIdCopyButton nodeId={nodeId} />}
      title={
        <PanelTitle
          value={data.label}
          label={t('canvas.edit.label')}
          placeholder={placeholder}
          onChange={(label) => onUpdate({ label })}
        />
      }
      actions={
        <>
          {data.label !== firstLabel && (
            <IconButton label={t('common.revert')} onClick={() => onUpdate({ label: firstLabel })}>
              <Undo2 size={16} />
            </IconButton>
          )}
          {actions}
        </>
      }
      {...rest}
    />
  );
}
