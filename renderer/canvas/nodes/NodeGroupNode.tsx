/*
 * Draws a group node: a header with its name and a fold button, and, while collapsed, signs for
 * its first members with their count below. Name and fold state are changed through the canvas
 * store; only the naming mode and the unfinished text are local. The signs come from the graph
 * widget's parent lookup, the count from the node's own data.
 */
import { useStore } from '@xyflow/react';
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import type { CanvasNodeType } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { NodeSign } from '../../panels';
import { useCanvasStore } from '../../stores';
import { joinClassNames } from '../../widgets';
import { canvasNode } from '../parts/canvasNode';

/**
 * The rest are summed up in a figure: seven members give four signs and "+3", four members give no
 * figure.
 */
const SHOWN_MEMBERS = 4;

export const NodeGroupNode = canvasNode<'nodeGroup'>(({ id, data, selected }) => {
  const { t } = useTranslation();
  const { label, collapsed, childCount } = data;
  const [isNaming, setNaming] = useState(false);

  return (
    <div
      className={joinClassNames(
        'node-group',
        collapsed && 'node-group--collapsed',
        selected && 'node-group--selected',
      )}
    >
      <header className="node-group__header">
        {isNaming ? (
          <NameField name={label} nodeId={id} onDone={() => setNaming(false)} />
        ) : (
          // biome-ignore lint/a11y/noStaticElementInteractions: the group's panel does the same for keyboards
          <span className="tl-one-line" title={label} onDoubleClick={() => setNaming(true)}>
            {label}
          </span>
        )}
        <button
          type="button"
          className="nodrag nopan"
          aria-label={t('canvas.group.toggle')}
          aria-expanded={!collapsed}
          onClick={(event) => {
            // Folding is not a click on the group itself, so the elements around the button do not
            // hear of it.
            event.stopPropagation();
            useCanvasStore.getState().toggleGroupCollapse(id);
          }}
        >
          <ChevronDown size={18} />
        </button>
      </header>
      {collapsed && (
        <>
          <MemberSigns groupId={id} />
          <p className="node-group__count">{t('canvas.group.childCount', { count: childCount })}</p>
        </>
      )}
    </div>
  );
});

/** Enter or leaving the field keeps the name, Escape does not. */
function NameField({ name, nodeId, onDone }: { name: string; nodeId: string; onDone: () => void }) {
  const { t } = useTranslation();
  // Taken once, when the field opens; a later change of the label does not overwrite what is being
  // typed.
  const [text, setText] = useState(name);
  // A blank text closes the field but writes nothing, so a group cannot lose its name here.
  function keep() {
    if (text.trim()) useCanvasStore.getState().patchNodeData(nodeId, { label: text.trim() });
    onDone();
  }
  return (
    <input
      className="nodrag nopan"
      // biome-ignore lint/a11y/noAutofocus: it opens because the user wants to type
      autoFocus
      value={text}
      aria-label={t('canvas.group.name')}
      onChange={({ target }) => setText(target.value)}
      onBlur={keep}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        // While an input method composes, Enter and Escape belong to it; without this check,
        // choosing a word would close the field.
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') keep();
        if (event.key === 'Escape') onDone();
      }}
    />
  );
}

function MemberSigns({ groupId }: { groupId: string }) {
  // A text, so that it is the same while the kinds are.
  const kinds = useStore(({ parentLookup }) =>
    [...(parentLookup.get(groupId)?.values() ?? [])].map(({ type }) => type).join(' '),
  );
  // A group without members gives an empty text, and splitting that yields one empty string. The
  // filter drops it, or a sign without a kind would be drawn.
  const members = kinds.split(' ').filter(Boolean) as CanvasNodeType[];
  return (
    <div className="node-group__preview">
      {members.slice(0, SHOWN_MEMBERS).map((kind, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: signs have no other name
        <span key={at}>
          <NodeSign kind={kind} size={18} />
        </span>
      ))}
      {members.length > SHOWN_MEMBERS && <span>+{members.length - SHOWN_MEMBERS}</span>}
    </div>
  );
}
