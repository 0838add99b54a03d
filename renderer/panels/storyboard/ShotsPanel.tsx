/*
 * Lists the shots of a storyboard, manages its custom columns and offers uses for the whole:
 * copying it as text, filling a director node, or handing over to the agent chat. Changes to shots
 * and the removal of a column go through the functions of storyboardEdits, while a new column goes
 * through the panel's own onUpdate. A click on a row selects the shot in the canvas store. The
 * uses appear only once there is a shot.
 */
import { Bot, Check, Clapperboard, Copy, Plus, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { connectedDirectorNodeId } from '../../../common/generation';
import { emptyShot, type StoryboardShot, storyboardShotsToText } from '../../../common/storyboard';
import { useTranslation } from '../../language';
import { projectRoutes, useCanvasStore, useProjectStore } from '../../stores';
import { Button, IconButton, Input, useExpiry } from '../../widgets';
import { FormLabel } from '../fields';
import { closeNodePanel } from '../frame/closeNodePanel';
import { NodePanelFrame } from '../frame/NodePanelFrame';
import type { NodePanelProps } from '../panelTypes';
import { changeShots, deleteShot, removeColumn } from './storyboardEdits';
import './storyboardPanel.css';

/**
 * In milliseconds, counted from the latest copy.
 */
const COPIED_SHOWN_MS = 1500;

/** The shots of a storyboard, its columns, and what can be made from it as a whole. */
export function ShotsPanel(props: NodePanelProps<'storyboard'>) {
  const { nodeId, data } = props;
  // For display only. The add button takes the list that changeShots hands it, so the new number
  // fits the shots known at that moment: after three shots comes emptyShot(4).
  const { shots } = data;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.storyboard.${key}`);
  return (
    <NodePanelFrame
      node={props}
      label={text('properties')}
      placeholder={t('canvas.scene.labelPlaceholder')}
      foot={shots.length > 0 && <Uses nodeId={nodeId} data={data} />}
    >
      <section>
        <FormLabel>
          {text('shotList')} <span className="tl-figures">({shots.length})</span>
        </FormLabel>
        {shots.length === 0 && <p className="shots-panel__none">{text('noShots')}</p>}
        {shots.map((shot) => (
          <ShotRow key={shot.id} nodeId={nodeId} shot={shot} />
        ))}
        {shots.length > 0 && <p className="shots-panel__none">{text('editHint')}</p>}
        <Button
          className="shots-panel__add"
          onClick={() => changeShots(nodeId, (known) => [...known, emptyShot(known.length + 1)])}
        >
          <Plus size={16} />
          {text('addShot')}
        </Button>
      </section>
      <Columns {...props} />
    </NodePanelFrame>
  );
}

/**
 * Two buttons side by side, since HTML does not allow one inside another. The delete button
 * carries the shot number in its aria-label, as all rows would otherwise sound the same.
 */
function ShotRow({ nodeId, shot }: { nodeId: string; shot: StoryboardShot }) {
  const { t } = useTranslation();
  // The first text that is not empty: without a scene, a description "Rain" is shown. The dash
  // keeps a new shot's row from being blank.
  const about = shot.scene || shot.description || shot.shotType || '—';
  return (
    <div className="shots-panel__row">
      <button type="button" onClick={() => useCanvasStore.getState().selectShot(shot.id)}>
        <b className="tl-figures">{shot.shotNumber}</b>
        <span className="tl-one-line">{about}</span>
        {shot.shotType && <small>{shot.shotType}</small>}
      </button>
      <IconButton
        label={t('common.delete')}
        aria-label={`${t('common.delete')} ${shot.shotNumber}`}
        onClick={() => deleteShot(nodeId, shot.id)}
      >
        <Trash2 size={16} />
      </IconButton>
    </div>
  );
}

/**
 * The form for a new column is open as long as `name` is not undefined. An empty string means open
 * with nothing typed, so the checks compare with undefined and do not test for truth.
 */
function Columns({ nodeId, data, onUpdate }: NodePanelProps<'storyboard'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.storyboard.${key}`);
  const { customColumns } = data;
  /** The name that is being typed. */
  const [name, setName] = useState<string>();

  function add(): void {
    const label = name?.trim();
    // A closed form or a name of blanks adds nothing, and an open form stays open.
    if (!label) return;
    // The key comes from the clock and not from the label, because shots store their values under
    // it: two columns may bear the same label without sharing values.
    const column = { key: `col-${Date.now().toString(36)}`, label };
    // The update carries the whole list, so the known columns have to be repeated in front of the
    // new one.
    onUpdate({ customColumns: [...customColumns, column] });
    setName(undefined);
  }
  return (
    <section>
      <FormLabel
        aside={
          <IconButton
            label={text('addColumn')}
            aria-expanded={name !== undefined}
            onClick={() => setName(name === undefined ? '' : undefined)}
          >
            <Plus size={16} />
          </IconButton>
        }
      >
        {text('customColumns')}
      </FormLabel>
      {name !== undefined && (
        <div className="shots-panel__form">
          <Input
            autoFocus
            value={name}
            placeholder={text('colNamePlaceholder')}
            aria-label={text('colNamePlaceholder')}
            onChange={({ target }) => setName(target.value)}
            onKeyDown={(event) => {
              // While an input method is composing, Enter accepts the characters and Escape drops
              // them. Without this check, typing Chinese or Japanese would add an unfinished name
              // or close the form.
              if (event.nativeEvent.isComposing) return;
              if (event.key === 'Enter') add();
              // Enter ends here too; what follows is for Escape alone, which discards the typed
              // name.
              if (event.key !== 'Escape') return;
              event.preventDefault();
              setName(undefined);
            }}
          />
          <Button size="large" onClick={add}>
            {t('common.add')}
          </Button>
        </div>
      )}
      {customColumns.length === 0 && <p className="shots-panel__none">{text('noCustomColumns')}</p>}
      {customColumns.map(({ key, label }) => (
        <div key={key} className="shots-panel__row">
          <span className="tl-one-line">{label}</span>
          <IconButton label={t('common.remove')} onClick={() => removeColumn(nodeId, key)}>
            <X size={16} />
          </IconButton>
        </div>
      ))}
    </section>
  );
}

/** What the shots are good for outside the storyboard. */
function Uses({ nodeId, data }: Pick<NodePanelProps<'storyboard'>, 'nodeId' | 'data'>) {
  // These actions need at least one shot, which ShotsPanel checks before rendering them.
  const { t } = useTranslation();
  const navigate = useNavigate();
  const text = (key: string) => t(`canvas.storyboard.${key}`);
  // Decides only the wording of the button, update or create; the click calls fillDirector either
  // way. The selector returns a boolean, so moving nodes about does not redraw this as long as the
  // answer stays the same.
  const hasDirector = useCanvasStore(
    ({ nodes, edges }) => connectedDirectorNodeId(nodeId, nodes, edges) !== undefined,
  );
  /** Counts the copies, so that each begins its time anew. */
  const [copies, setCopies] = useState(0);
  // A second copy within the time raises the count from 1 to 2, which starts the wait anew. Back
  // at 0 the button shows its usual icon and text.
  useExpiry(copies, COPIED_SHOWN_MS, () => setCopies(0));

  function copy(): void {
    // Headings for the fixed fields in the user's language; the custom columns bring their own
    // labels.
    const titles = {
      shotNumber: text('colShot'),
      scene: text('colScene'),
      shotType: text('colShotType'),
      cameraMovement: text('colCameraMovement'),
      description: text('colDescription'),
      dialogue: text('colDialogue'),
      duration: text('colDuration'),
    };
    // The mark appears only after the clipboard has taken the text. If it refuses, the count stays
    // as it is, and the empty handler keeps the rejection from going unhandled.
    navigator.clipboard.writeText(storyboardShotsToText(data.shots, titles, data.customColumns)).then(
      () => setCopies((before) => before + 1),
      () => {},
    );
  }
  // Prepares the chat first and changes the page last: stage, prompt, closing the panel, then the
  // project's overview.
  function askAgent(): void {
    // Read at the moment of the click, so the component need not subscribe to the project store.
    const { activeProject, setChatStageContext, setChatActionTrigger } = useProjectStore.getState();
    // Without an open project there is no overview to go to, and nothing is set.
    if (!activeProject) return;
    const stage = { stageId: 'assets', stageName: t('pipeline.stepAssetGraphBuilder') };
    setChatStageContext(stage);
    const customPrompt = t('canvas.storyboard.autoGenerateAiNodesPrompt', { storyboardNodeId: nodeId });
    // The trigger repeats the stage set above, so that both agree. It names the storyboard by its
    // node id and has autoSend off.
    setChatActionTrigger({ ...stage, autoSend: false, customPrompt });
    closeNodePanel();
    navigate(projectRoutes.overview(activeProject.id));
  }
  return (
    <>
      <Button size="large" onClick={copy}>
        {copies > 0 ? <Check size={16} /> : <Copy size={16} />}
        {copies > 0 ? t('common.copied') : text('copyText')}
      </Button>
      <Button size="large" onClick={() => useCanvasStore.getState().fillDirector(nodeId)}>
        <Clapperboard size={16} />
        {text(hasDirector ? 'updateLtxDirector' : 'createLtxDirector')}
      </Button>
      <Button size="large" tone="primary" className="shots-panel__agent" onClick={askAgent}>
        <Bot size={16} />
        {text('autoGenerateAiNodes')}
      </Button>
    </>
  );
}
