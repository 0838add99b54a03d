/*
 * Edits an AI video node: its pictures, a prompt in two halves, and the model, frame and duration.
 * Values come from the node's data and go back as patches through onUpdate; only the typed halves
 * are held locally, by one prompt hook that both fields share. The number of pictures gives the
 * mode, which decides the layout, the labels and whether the halves can name pictures. Whenever
 * the list gets shorter, the names in the prompt have to be brought in line with it.
 */
import { useEffect } from 'react';
import {
  type FilmPromptParts,
  filmPromptText,
  frameToOrder,
  joinFilmPrompt,
  splitFilmPrompt,
} from '../../../common/canvas';
import { ASPECT_RATIOS, type Resolution, resolveVideoSize } from '../../../common/visualSpec';
import { useTranslation } from '../../language';
import { selectAspectRatio, useProjectStore } from '../../stores';
import { NumberField } from '../../widgets';
import {
  FormLabel,
  FrameShape,
  ModelSetting,
  Pills,
  PromptField,
  Setting,
  Settings,
  useAssetPicker,
  useHashtagSearch,
  usePartedPrompt,
} from '../fields';
import { ImageMentionPromptEditor } from '../fields/mentions/ImageMentionPromptEditor';
import { renumberMentionsAfterRemoval, stripImageMentions } from '../fields/mentions/mentionText';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { AiVideoModeStage } from './AiVideoModeStage';
import { FilmResult } from './FilmResult';
import { videoImageModeForCount } from './videoMode';

/** Larger frames are ordered as "720p". */
const AI_VIDEO_RESOLUTIONS = ['720p', '480p'] as const satisfies Resolution[];
/**
 * The shapes are taken at 720p whichever resolution is chosen, so the list can be built once,
 * outside the component.
 */
const ASPECT_RATIO_OPTIONS = ASPECT_RATIOS.map((value) => ({
  value,
  label: value,
  icon: <FrameShape {...resolveVideoSize('720p', value)} />,
}));
/** In seconds. */
const DURATION = { usual: 5, min: 1, max: 15 };

/** Makes a film from a prompt in two parts and its pictures, whose number decides how they are used. */
export function AiVideoPropertiesPanel(props: NodePanelProps<'aiVideo'>) {
  const { nodeId, data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVideo.${key}`);
  const { sourceImageUrls: pictures, width, height } = data;
  // Derived on each render and not stored, so it cannot disagree with the list of pictures.
  const mode = videoImageModeForCount(pictures.length);

  // Called once for both halves. With a hook for each, a change in one half would be joined with a
  // stale copy of the other and overwrite it.
  const prompt = usePartedPrompt<FilmPromptParts>({
    stored: data.prompt,
    write: (prompt) => onUpdate({ prompt }),
    split: splitFilmPrompt,
    join: joinFilmPrompt,
  });
  const [scene, motion] = prompt.typed;

  // Pictures may go, or a prompt come, while no panel is open: a name that means no picture goes too.
  const hasStrayNames = mode !== 'reference' && stripImageMentions(scene + motion) !== scene + motion;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it ends its own reason
  useEffect(() => {
    // After the change neither half holds a name, the flag turns false and the effect comes to
    // rest. A name typed by hand in these modes is taken out in the same way.
    if (hasStrayNames) prompt.change([stripImageMentions(scene), stripImageMentions(motion)]);
  }, [hasStrayNames]);

  // The new picture goes to the end, so the names already in the prompt keep their meaning. The
  // same picture may be picked twice.
  const { openAssetPicker, assetPicker } = useAssetPicker('image', (url) =>
    onUpdate({ sourceImageUrls: [...pictures, url] }),
  );
  function removePicture(position: number): void {
    const renumber = (part: string) => renumberMentionsAfterRemoval(part, position, pictures.length);
    prompt.change([renumber(scene), renumber(motion)]);
    // toSpliced gives a new array and leaves the node's own list untouched.
    onUpdate({ sourceImageUrls: pictures.toSpliced(position, 1) });
  }

  // A half of nothing but spaces counts as empty, though it is stored as typed. The action needs
  // both halves and at least one picture; its hint speaks of the missing picture first.
  const hasBoth = Boolean(scene.trim() && motion.trim());
  const film = data.resultVideoUrl?.trim();
  const aspectRatio = useProjectStore(selectAspectRatio);
  // The node stores only width and height; ratio and resolution are worked out from them, with the
  // project's aspect ratio as a further input. What remains in `ordered` is the size shown beside
  // the resolutions. A resolution that is not among the offered ones leaves every pill unmarked.
  const { ratio, resolution, ...ordered } = frameToOrder(width, height, { aspectRatio });
  // Each of the two choices passes the other one along unchanged: a new resolution keeps the
  // ratio, a new ratio keeps the resolution. Width and height are written in one patch, so the
  // pair always fits together.
  const setFrame = (frame: ReturnType<typeof resolveVideoSize>) =>
    onUpdate({ width: frame.width, height: frame.height });

  const part = { nodeId, prompt, mode, pictures };
  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={
        film && (
          <>
            <FilmResult url={film} label={text('generatedVideo')} downloadTitle={text('downloadVideo')} />
            <section>
              <FormLabel>{text('prompt')}</FormLabel>
              <p className="film-result__prompt">{filmPromptText(data.prompt)}</p>
            </section>
          </>
        )
      }
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: hasBoth && pictures.length > 0,
        hint: text(pictures.length === 0 ? 'needReferenceImage' : 'emptyPrompt'),
        canAlwaysRetry: true,
      }}
    >
      <section>
        <FormLabel isRequired>{text('referenceImage')}</FormLabel>
        <AiVideoModeStage pictures={pictures} onAdd={openAssetPicker} onRemove={removePicture} />
        {assetPicker}
      </section>
      <PromptPart {...part} at={0} />
      <PromptPart {...part} at={1} />
      <Settings>
        <ModelSetting type="video" model={data.model} onUpdate={onUpdate} label={text('model')} />
        <Setting label={text('resolution')}>
          <Pills
            label={text('resolution')}
            options={AI_VIDEO_RESOLUTIONS.map((value) => ({ value, label: value }))}
            value={AI_VIDEO_RESOLUTIONS.find((value) => value === resolution)}
            onChange={(value) => setFrame(resolveVideoSize(value, ratio))}
            aside={`${ordered.width}×${ordered.height}`}
          />
        </Setting>
        <Setting label={text('aspectRatio')}>
          <Pills
            isTall
            label={text('aspectRatio')}
            options={ASPECT_RATIO_OPTIONS}
            value={ratio}
            onChange={(value) => setFrame(resolveVideoSize(resolution, value))}
          />
        </Setting>
        <Setting label={text('duration')}>
          <NumberField
            label={text('duration')}
            value={data.duration ?? DURATION.usual}
            min={DURATION.min}
            max={DURATION.max}
            onChange={(duration) => onUpdate({ duration })}
          />
        </Setting>
      </Settings>
    </GenerationPanel>
  );
}

interface PromptPartProps {
  nodeId: string;
  /**
   * The whole prompt and not just one half, because a change has to hand over both.
   */
  prompt: ReturnType<typeof usePartedPrompt<FilmPromptParts>>;
  mode: ReturnType<typeof videoImageModeForCount>;
  pictures: readonly string[];
  /**
   * Counted from zero as in the typed pair, while the translation keys and editor ids count from
   * one: 0 reads "promptPart1".
   */
  at: 0 | 1;
}

/** Half of the prompt. From three pictures on it can name them. */
function PromptPart({ nodeId, prompt, mode, pictures, at }: PromptPartProps) {
  const { t } = useTranslation();
  // Stands before the early return below, since React needs the same hooks on every render
  // whichever field is drawn.
  const { searchHashtag, hashtagSearch } = useHashtagSearch(nodeId);
  const key = `canvas.aiVideo.imageMode.${mode}.promptPart${at + 1}`;
  const label = t(key);
  const placeholder = t(`${key}Placeholder`);
  const typed = prompt.typed[at];
  // Replaces one half and takes the other as it was last typed: at 1, the result is the old first
  // half with the new second one.
  const change = (part: string) =>
    prompt.change(at === 0 ? [part, prompt.typed[1]] : [prompt.typed[0], part]);
  // One sign is enough for both.
  const sign = at === 0 ? prompt.sign : 'idle';
  // Outside the reference mode names mean nothing, so a plain field is enough. The typed text
  // lives in the parent's hook and therefore outlasts the switch from one field to the other.
  if (mode !== 'reference') {
    return (
      <PromptField
        isRequired
        nodeId={nodeId}
        label={label}
        placeholder={placeholder}
        prompt={{ typed, change, sign }}
        autoResize={at === 1}
      />
    );
  }
  return (
    <section>
      <FormLabel isRequired sign={sign}>
        {label}
      </FormLabel>
      <ImageMentionPromptEditor
        editorId={`part${at + 1}`}
        value={typed}
        sourceImageUrls={pictures}
        label={label}
        placeholder={placeholder}
        onChange={change}
        onHashtagClick={searchHashtag}
      />
      {hashtagSearch}
    </section>
  );
}
