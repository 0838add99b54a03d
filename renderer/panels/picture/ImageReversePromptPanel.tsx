/*
 * Lets the user choose a picture, has it described by a vision model, and shows the analysis and
 * the prompt that come back. The chosen picture and the results are kept in the node's data, so
 * the panel itself holds hardly any state. PromptUses then passes the prompt on, to the clipboard
 * or into a new picture node.
 */
import { Check, Copy, ImagePlus, ImageSparkles } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { useCanvasStore } from '../../stores';
import { Button, Thumbnail, useExpiry } from '../../widgets';
import { FormLabel, ModelSetting, Settings, useAssetPicker } from '../fields';
import { GenerationPanel } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import './ImageReversePromptPanel.css';

const COPIED_SHOWN_MS = 1500;

/** Has a model say what a picture shows, and which prompt would lead to it. */
export function ImageReversePromptPanel(props: NodePanelProps<'imageReversePrompt'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.imageReversePrompt.${key}`);
  const { status, analysis, generatedPrompt } = data;
  // An address of mere spaces counts as no picture: the large choose button appears and the action
  // isn't ready.
  const picture = data.sourceImageUrl?.trim();
  // A cancelled run is offered again in the same way as a failed one.
  const isRetry = status === 'error' || status === 'cancelled';
  // What an earlier picture has given stays until there is something new.
  const { openAssetPicker, assetPicker } = useAssetPicker('image', (url, { name }) =>
    onUpdate({ sourceImageUrl: url, sourceImagePath: name, status: 'idle' }),
  );

  // Either result is enough to show both sections, and the one that is empty gets a dash. While a
  // run is going the picture can't be changed.
  return (
    <GenerationPanel
      node={props}
      label={t('canvas.context.addImageReversePrompt')}
      placeholder={t('canvas.edit.labelPlaceholder')}
      action={{
        label: text(isRetry ? 'retry' : 'reverse'),
        busyLabel: text('generating'),
        isReady: Boolean(picture),
        isRetry,
        // The panel's props have no way to cancel, so the store is asked directly, with the node's
        // id.
        onCancel: () => useCanvasStore.getState().cancelReversePrompt(nodeId),
      }}
    >
      <section>
        {picture ? (
          <div className="reverse-panel__picture">
            <Thumbnail url={picture} width={328} whole alt={data.sourceImagePath ?? ''} />
          </div>
        ) : (
          <button type="button" className="tl-hollow reverse-panel__choose" onClick={openAssetPicker}>
            <ImagePlus size={28} />
            {text('chooseHint')}
          </button>
        )}
        {picture && (
          <Button disabled={status === 'generating'} onClick={openAssetPicker}>
            {text('changeImage')}
          </Button>
        )}
        {assetPicker}
      </section>
      <Settings>
        <ModelSetting
          type="vision"
          model={typeof data.model === 'string' ? data.model : undefined}
          onUpdate={onUpdate}
          label={text('model')}
        />
      </Settings>
      {status === 'cancelled' && <p className="reverse-panel__text">{text('cancelled')}</p>}
      {(analysis || generatedPrompt) && (
        <>
          <section>
            <FormLabel>{text('analysis')}</FormLabel>
            <p className="tl-well reverse-panel__text">{analysis || '—'}</p>
          </section>
          <section>
            <FormLabel>{text('prompt')}</FormLabel>
            <p className="tl-well reverse-panel__text">{generatedPrompt || '—'}</p>
            <PromptUses nodeId={nodeId} prompt={generatedPrompt ?? ''} />
          </section>
        </>
      )}
    </GenerationPanel>
  );
}

/**
 * The prompt may be empty, when there is an analysis alone; both buttons are disabled then.
 */
function PromptUses({ nodeId, prompt }: { nodeId: string; prompt: string }) {
  const { t } = useTranslation();
  /** Counts the copies, so that each begins its time anew. */
  const [copies, setCopies] = useState(0);
  // Back to 0 after 1500 ms, which brings the copy sign back. A second copy within that time turns
  // 1 into 2, and the changed count starts the wait again.
  useExpiry(copies, COPIED_SHOWN_MS, () => setCopies(0));
  // The count goes up once the clipboard has taken the text. If it refuses, the empty handler
  // keeps the rejection from going unhandled, and the button doesn't claim a copy.
  const copy = () =>
    navigator.clipboard.writeText(prompt).then(
      () => setCopies((before) => before + 1),
      () => {},
    );
  // The new node starts with this prompt and names the present node as its parent. No order goes
  // out from here.
  const addPicture = () =>
    useCanvasStore.getState().addNode({
      kind: 'aiImage',
      parentId: nodeId,
      data: { label: t('canvas.aiImage.title'), prompt },
    });
  return (
    <div className="reverse-panel__uses">
      <Button disabled={!prompt} onClick={() => void copy()}>
        {copies > 0 ? <Check size={16} /> : <Copy size={16} />}
        {t(copies > 0 ? 'common.copied' : 'canvas.imageReversePrompt.copyPrompt')}
      </Button>
      <Button disabled={!prompt} onClick={addPicture}>
        <ImageSparkles size={16} />
        {t('canvas.imageReversePrompt.quickGenerate')}
      </Button>
    </div>
  );
}
