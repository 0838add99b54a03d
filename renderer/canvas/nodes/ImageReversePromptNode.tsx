/*
 * Draws a node that starts from a picture and shows the text a model has made of it. Without a
 * picture, PictureChoice lets the user pick one and writes its url into the node's data, which
 * brings this view back with the picture. The buttons then follow the status: start when idle,
 * copy or make an image when done, retry after an error or a cancel. The node's data live in the
 * canvas store; the one state kept here is whether the picker is open.
 */
import { ImagePlus } from 'lucide-react';
import { type MouseEvent, type SyntheticEvent, useState } from 'react';
import { toProjectAssetUrl } from '../../../common/assets';
import { AssetPickerModal } from '../../editors';
import { useTranslation } from '../../language';
import { useCanvasStore, useProjectStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { canvasNode } from '../parts/canvasNode';
import { NodeFrame, NodeLight, NodeMark } from '../parts/NodeFrame';
import { NodePicture } from '../parts/NodePicture';

/** A picture, and under it what a model has read in it. */
export const ImageReversePromptNode = canvasNode<'imageReversePrompt'>(({ id, data, selected }) => {
  const { t } = useTranslation();
  const { label, status, analysis, errorMessage } = data;
  const picture = data.sourceImageUrl?.trim();
  // Takes the actions without subscribing to the store, as the changing data arrive through props.
  const { generateNode, addNode } = useCanvasStore.getState();

  // The toast waits until the clipboard has taken the text. The empty second handler catches a
  // refusal, so the promise does not end as an unhandled rejection.
  function copy() {
    navigator.clipboard.writeText(data.generatedPrompt ?? '').then(
      () => useToastStore.getState().addToast({ message: t('common.copied'), tone: 'success' }),
      () => {},
    );
  }
  // Adds an aiImage node under this one with the prompt as it is at the press; later changes of
  // the prompt here do not reach it through this call.
  const addPicture = () =>
    addNode({
      kind: 'aiImage',
      parentId: id,
      data: { label: t('canvas.aiImage.title'), prompt: data.generatedPrompt ?? '' },
    });

  // 'done' is not passed to the frame as a status. The sheet appears once there is a picture or
  // the status has left 'idle', so a finished text stays visible even if the picture is gone.
  return (
    <NodeFrame
      kind="imageReversePrompt"
      className="reverse-prompt-node"
      selected={selected}
      status={status === 'done' ? undefined : status}
    >
      <NodeMark kind="imageReversePrompt" name={label} />
      {picture ? <NodePicture url={picture} alt={label} whole /> : <PictureChoice nodeId={id} />}
      {(picture || status !== 'idle') && (
        <div className="sheet">
          {status === 'generating' && <NodeLight label={t('canvas.imageReversePrompt.generating')} />}
          {status === 'done' &&
            analysis?.split('\n').map((line, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines of a finished text
              <p key={at}>{line}</p>
            ))}
          {status === 'error' && errorMessage && <p role="alert">{errorMessage}</p>}
          {status === 'cancelled' && <p>{t('canvas.imageReversePrompt.cancelled')}</p>}
          <div className="node-buttons nodrag nopan">
            {status === 'idle' && (
              <NodeButton
                text={t('canvas.imageReversePrompt.reverse')}
                onPress={() => void generateNode(id)}
              />
            )}
            {status === 'done' && (
              <>
                <NodeButton
                  text={t('canvas.imageReversePrompt.copy')}
                  isOff={!data.generatedPrompt}
                  onPress={copy}
                />
                <NodeButton
                  text={t('canvas.imageReversePrompt.quickGenerate')}
                  isOff={!data.generatedPrompt}
                  onPress={addPicture}
                />
              </>
            )}
            {(status === 'error' || status === 'cancelled') && (
              <NodeButton text={t('canvas.imageReversePrompt.retry')} onPress={() => void generateNode(id)} />
            )}
          </div>
        </div>
      )}
    </NodeFrame>
  );
});

/**
 * React passes events up the component tree, even out of a portal, so without this the clicks and
 * keys of the picker could reach the handlers of the node and the canvas.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation();

/** Keeps its click from the canvas. */
function NodeButton({ text, isOff, onPress }: { text: string; isOff?: boolean; onPress: () => void }) {
  // Stops the event before calling onPress, so it goes no further even if onPress throws.
  function press(event: MouseEvent) {
    event.stopPropagation();
    onPress();
  }
  return (
    <button type="button" disabled={isOff} onClick={press}>
      {text}
    </button>
  );
}

/**
 * Stands in the place of the picture while none is chosen. The picker needs the project's id to
 * build the asset url, so it does not appear without an active project, even when isOpen is true.
 */
function PictureChoice({ nodeId }: { nodeId: string }) {
  const { t } = useTranslation();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        className="picture-idle"
        aria-label={t('canvas.imageReversePrompt.selectImage')}
        onClick={() => setOpen(true)}
      >
        <ImagePlus size={28} />
      </button>
      {isOpen && projectId && (
        // biome-ignore lint/a11y/noStaticElementInteractions: keeps keys and clicks of the dialog from the node
        <span onClick={stop} onKeyDown={stop}>
          <AssetPickerModal
            defaultFilter="image"
            allowedFilters={['image', 'anchors']}
            onClose={() => setOpen(false)}
            onSelect={(asset) => {
              // Stores the url made from the project and the asset. Once it is in the node's data,
              // the parent shows the picture and no longer renders this component.
              useCanvasStore
                .getState()
                .patchNodeData(nodeId, { sourceImageUrl: toProjectAssetUrl(projectId, asset) });
              setOpen(false);
            }}
          />
        </span>
      )}
    </>
  );
}
