/*
 * Gives image, video and audio nodes one common panel: a preview, or a line saying there is none,
 * above a button that picks another file. The three exported panels differ in the address they
 * read, the text keys they pass and the player or picture they hand over as children. A pick
 * travels the other way: the shared panel writes the new address and name into the node, whose
 * changed data then brings a new preview.
 */
import { Replace } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { useTranslation } from '../../language';
import { Button, UnifiedVideoPlayer, WaveformPlayer } from '../../widgets';
import { FormLabel, useAssetPicker } from '../fields';
import { NodePanelFrame } from '../frame/NodePanelFrame';
import type { NodePanelProps } from '../panelTypes';
import { PictureView } from '../picture/PictureView';
import './scenePanels.css';

interface MediaPanelProps {
  node: {
    nodeId: string;
    data: { label: string };
    /**
     * Loose enough for all three kinds of node, since the name of the address field is put
     * together from the kind.
     */
    onUpdate(patch: { label: string; [address: string]: string }): void;
  };
  /**
   * Chooses what the picker offers and which field is written. The texts have a key of their own
   * because they can differ: 'audio' finds its texts under 'audioNode'.
   */
  kind: 'image' | 'video' | 'audio';
  /** Where its texts are, and what the two that differ are called. */
  texts: string;
  noneKey: string;
  changeKey: string;
  /** Nothing while the node shows no file. */
  children: ReactNode;
}

/** A file of the project on the canvas: its name, how it looks or sounds, and the way to another one. */
function MediaPanel({ node, kind, texts, noneKey, changeKey, children }: MediaPanelProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.${texts}.${key}`);
  // For the kind 'image' this writes imageUrl. The label is replaced in the same patch, so a name
  // the user typed before gives way to that of the picked file.
  const { openAssetPicker, assetPicker } = useAssetPicker(kind, (url, { name }) =>
    node.onUpdate({ [`${kind}Url`]: url, label: name }),
  );
  return (
    <NodePanelFrame
      node={node}
      label={text('properties')}
      placeholder={text('labelPlaceholder')}
      foot={
        <Button size="large" onClick={openAssetPicker}>
          <Replace size={16} />
          {text(changeKey)}
        </Button>
      }
    >
      <section style={{ '--film-room': '50vh' } as CSSProperties}>
        <FormLabel>{text('preview')}</FormLabel>
        {children || <p className="tl-hollow media-panel__none">{text(noneKey)}</p>}
      </section>
      {assetPicker}
    </NodePanelFrame>
  );
}

export function ImagePropertiesPanel(props: NodePanelProps<'image'>) {
  const { t } = useTranslation();
  const { imageUrl = '', label } = props.data;
  // Only spaces count as no picture: the empty string makes the children falsy, and the shared
  // panel then shows its "none" text.
  const url = imageUrl.trim();
  return (
    <MediaPanel node={props} kind="image" texts="image" noneKey="noImage" changeKey="changeImage">
      {url && <PictureView url={url} name={label} title={t('canvas.image.fullscreenPreview')} />}
    </MediaPanel>
  );
}

export function VideoPropertiesPanel(props: NodePanelProps<'video'>) {
  const { videoUrl = '', label } = props.data;
  // The trimmed address is also the key of the player, so another film mounts a fresh player and
  // does not inherit the position or state of the last one.
  const url = videoUrl.trim();
  return (
    <MediaPanel node={props} kind="video" texts="video" noneKey="noVideo" changeKey="changeVideo">
      {url && <UnifiedVideoPlayer key={url} src={url} ariaLabel={label} controls="below" />}
    </MediaPanel>
  );
}

export function AudioPropertiesPanel(props: NodePanelProps<'audio'>) {
  // Covers null as well as undefined before trimming.
  const url = (props.data.audioUrl ?? '').trim();
  return (
    <MediaPanel node={props} kind="audio" texts="audioNode" noneKey="noAudio" changeKey="changeAudio">
      {url && <WaveformPlayer audioUrl={url} variant="canvas" />}
    </MediaPanel>
  );
}
