/*
 * Shows the form for ordering a picture: reference pictures, prompt, model, shape and quality.
 * What the user picks goes through onUpdate into the node's data, and the form is drawn from
 * there. The button opens once prompt, shape and model are all there; until then its hint names
 * the first that is missing. Choosing a shape also looks at the other picture nodes of the canvas,
 * so that a new picture takes over the size they use.
 */
import { missingInput, pictureSize } from '../../../common/canvas';
import { textOf } from '../../../common/json';
import { groupBy } from '../../../common/lists';
import { quoteNames } from '../../../common/text';
import {
  IMAGE_QUALITIES,
  MAX_REFERENCE_IMAGES,
  matchSizeOption,
  normalizeImageQuality,
  parseSizeText,
} from '../../../common/visualSpec';
import { ResultDownloadButton } from '../../editors';
import { RoomButton } from '../../frame';
import { hasHostedService } from '../../hasHostedService';
import { uiLanguage, useTranslation } from '../../language';
import { openToolWindowByKey, selectAspectRatio, useCanvasStore, useProjectStore } from '../../stores';
import { Notice, useToastStore } from '../../widgets';
import {
  AddPicture,
  FormLabel,
  FrameShape,
  ModelSetting,
  PictureSlot,
  Pills,
  PromptField,
  Setting,
  Settings,
  useAssetPicker,
  usePrompt,
} from '../fields';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { PictureView } from './PictureView';
import { useReferences } from './useReferences';

/** The names are those that people know; the frames behind "3:4" and "4:3" are what picture models make of them. */
const AI_IMAGE_SIZE_OPTIONS = [
  { label: '1:1', value: '1024x1024' },
  { label: '3:4', value: '1024x1536' },
  { label: '4:3', value: '1536x1024' },
  { label: '9:16', value: '1080x1920' },
  { label: '16:9', value: '1920x1080' },
].map((option) => ({ ...option, icon: <FrameShape {...parseSizeText(option.value)!} /> }));

/** The size that most other pictures of the canvas have in a shape: the pages of a book stay alike. */
function sizeOfOthers(nodeId: string, shape: string): string | undefined {
  // Reads the store once, at the moment a shape is chosen, so the panel needn't draw again
  // whenever some other node changes.
  const sizes = useCanvasStore.getState().nodes.flatMap(({ id, type, data }) => {
    // Nodes of other kinds, this node itself and sizes that aren't text all end as an empty
    // string.
    const size = (type === 'aiImage' && id !== nodeId && textOf(data.size)?.trim()) || '';
    // The option serves to compare the shape, but the node's own size is what is kept. A size that
    // fits no option drops out.
    return matchSizeOption(size, AI_IMAGE_SIZE_OPTIONS)?.value === shape ? size : [];
  });
  // Equal sizes are gathered and the largest group comes first: with "1024x1536" twice and
  // "768x1024" once in the list, the groups have 2 and 1 members and "1024x1536" wins. On a tie
  // the stable sort leaves the groups in the order they came.
  const [most] = [...groupBy(sizes, (size) => size).values()].sort((one, other) => other.length - one.length);
  // Without a fitting picture there is no group, and undefined tells the caller to take the
  // option's own value.
  return most?.[0];
}

/**
 * Looked up with the values of IMAGE_QUALITIES, so a new quality needs its text key here.
 */
const QUALITY_KEYS = { low: 'qualityLow', medium: 'qualityMedium', high: 'qualityHigh' };

/** Makes a picture from a prompt and up to four others. */
export function AiImagePropertiesPanel(props: NodePanelProps<'aiImage'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiImage.${key}`);
  const { sourceImageUrls: pictures, resultImageUrl } = data;
  // The unasked pictures are shown without a way to remove them, as they aren't in this node's own
  // list. The names in left go into the notice about references beyond the limit.
  const { count, unasked, left } = useReferences(nodeId, data);
  const prompt = usePrompt(data.prompt, (prompt) => onUpdate({ prompt }));
  const aspectRatio = useProjectStore(selectAspectRatio);
  // The project's aspect ratio is handed in along with the node's data to find the size. If the
  // outcome fits none of the options, no pill is marked and the button stays closed.
  const size = matchSizeOption(pictureSize(data, { aspectRatio }), AI_IMAGE_SIZE_OPTIONS);
  // The first gap wins, in the order prompt, shape, model. Each value is also a text key for the
  // hint; with nothing missing the result is false and the button opens.
  const missing =
    (missingInput('aiImage', data) && 'emptyPrompt') ||
    (!size && 'noRatio') ||
    (!data.model?.trim() && 'noModel');

  const limit = t('canvas.aiImage.referenceImageLimit', { max: MAX_REFERENCE_IMAGES });
  // The limit is checked again when the picture arrives, besides the refusal at the add button. A
  // new array goes to onUpdate, so the list in the node's data isn't changed in place.
  const { openAssetPicker, assetPicker } = useAssetPicker('image', (url) => {
    if (pictures.length < MAX_REFERENCE_IMAGES) onUpdate({ sourceImageUrls: [...pictures, url] });
    else useToastStore.getState().addToast({ message: limit, tone: 'warning' });
  });

  // A picture may be in the list twice, so removal goes by position and not by address: taking out
  // place 1 of a, b, a leaves a, a. toSpliced makes a copy and leaves the stored list as it was.
  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={
        resultImageUrl && (
          <>
            <PictureView url={resultImageUrl} name={data.label} title={text('clickToEnlarge')} />
            <div>
              <ResultDownloadButton mediaUrl={resultImageUrl} title={text('downloadImage')} />
            </div>
          </>
        )
      }
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: !missing,
        hint: missing ? text(missing) : undefined,
      }}
    >
      <section>
        <FormLabel>{t('canvas.aiImage.referenceImageCount', { count, max: MAX_REFERENCE_IMAGES })}</FormLabel>
        <div className="picture-slots">
          {pictures.map((url, at) => (
            <PictureSlot
              // biome-ignore lint/suspicious/noArrayIndexKey: one picture may stand there twice
              key={`${at} ${url}`}
              url={url}
              onRemove={() => onUpdate({ sourceImageUrls: pictures.toSpliced(at, 1) })}
            />
          ))}
          {unasked.map((url) => (
            <PictureSlot key={url} url={url} />
          ))}
          <AddPicture
            label={text('selectImage')}
            refusal={pictures.length < MAX_REFERENCE_IMAGES ? undefined : limit}
            onAdd={openAssetPicker}
          />
        </div>
        {assetPicker}
      </section>
      {left.length > 0 && (
        <Notice tone="warning">
          {t('canvas.aiImage.referencesLeft', {
            max: MAX_REFERENCE_IMAGES,
            names: quoteNames(left, uiLanguage()),
          })}
        </Notice>
      )}
      <PromptField
        nodeId={nodeId}
        label={text('prompt')}
        placeholder={text('promptPlaceholder')}
        prompt={prompt}
        aside={
          hasHostedService() && (
            <RoomButton
              label={text('promptLibraryHint')}
              showsLabel
              className="form-label__link"
              onClick={() => void openToolWindowByKey('openPromptGallery')}
            >
              {text('promptLibraryHint')}
            </RoomButton>
          )
        }
      />
      <Settings>
        <ModelSetting type="image" model={data.model} onUpdate={onUpdate} label={text('model')} />
        <Setting label={text('ratio')}>
          <Pills
            isTall
            label={text('ratio')}
            options={AI_IMAGE_SIZE_OPTIONS}
            value={size?.value}
            onChange={(value) => onUpdate({ size: sizeOfOthers(nodeId, value) ?? value })}
          />
        </Setting>
        <Setting label={text('quality')}>
          <Pills
            label={text('quality')}
            options={IMAGE_QUALITIES.map((value) => ({ value, label: text(QUALITY_KEYS[value]) }))}
            value={normalizeImageQuality(data.quality)}
            onChange={(quality) => onUpdate({ quality })}
          />
        </Setting>
      </Settings>
    </GenerationPanel>
  );
}
