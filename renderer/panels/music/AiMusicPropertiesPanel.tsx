/*
 * Shows the form for ordering a piece of music and stands in the frame that GenerationPanel gives.
 * Typing goes through usePrompt or useTypedField into onUpdate, so the node's data is the one
 * place where the order is kept, and the form is drawn from it again. A press on the button passes
 * through generate, which turns an incomplete order away with a toast before onGenerate is called.
 * Tags and seed are typed as free text and have small fields of their own that turn it into stored
 * values.
 */
import {
  AI_MUSIC_BPM_RANGE,
  AI_MUSIC_DURATION_RANGE,
  AI_MUSIC_LANGUAGES,
  AI_MUSIC_MAX_TAGS,
  AI_MUSIC_SEED_RANGE,
  AI_MUSIC_TIME_SIGNATURES,
  isAiMusicModelAvailable,
  validateAiMusicParams,
} from '../../../common/generation';
import { AI_MUSIC_MODEL_ID, musicModelOf } from '../../../common/settings';
import { useTranslation } from '../../language';
import { roundAndClamp, useProjectStore, useSettingsStore } from '../../stores';
import { Input, Notice, NumberField, Select, useToastStore, useTypedField } from '../../widgets';
import { FormLabel, ModelSetting, Settings, usePrompt } from '../fields';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { SoundResult } from '../sound/SoundResult';
import { TypedText } from '../sound/TypedText';
import './AiMusicPropertiesPanel.css';

type Music = NodePanelProps<'aiMusic'>;

/** Makes a piece of music from its description, its lyrics and how it is counted. */
export function AiMusicPropertiesPanel(props: Music) {
  const { data, onUpdate, onGenerate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiMusic.${key}`);
  const { resultAudioPath, duration, bpm, status, errorMessage } = data;
  const caption = usePrompt(data.caption, (caption) => onUpdate({ caption }));
  const lyrics = usePrompt(data.lyrics, (lyrics) => onUpdate({ lyrics }));
  // This field may be missing from the data, unlike caption and lyrics, and the typed text needs a
  // string to begin with.
  const unwanted = usePrompt(data.negativePrompt ?? '', (negativePrompt) => onUpdate({ negativePrompt }));

  // As long as the list is not here, nobody knows. Without an account it stays empty, and the gateway has the last word.
  const isUnavailable = useSettingsStore(
    ({ availableModels, modelsLoading }) =>
      !!availableModels?.length && !modelsLoading && !isAiMusicModelAvailable(availableModels),
  );

  // All nodes name the account's model. With a gateway of the user's own that means the one of the settings.
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  // Settings may not be loaded yet, so an empty object stands in for them. Trimming makes a name
  // of mere spaces count as none in the choice below.
  const ownModel = useSettingsStore(({ settings }) => musicModelOf(settings?.newApi ?? {}).trim());
  // The swap needs all three: no account, a node that still names the default music model, and a
  // name in the settings. A node that holds another id keeps it, and so does one whose settings
  // name is blank. This value is what the model setting shows; nothing is written to the node
  // here.
  const modelToOrder = !isLoggedIn && data.model === AI_MUSIC_MODEL_ID && ownModel ? ownModel : data.model;

  // Handed over as the action's onStart, in place of a direct call of onGenerate, so that the
  // check comes first.
  async function generate(): Promise<void> {
    const verdict = validateAiMusicParams(data);
    // One reason is named at a time, and a missing model goes before a faulty field. The
    // validator's error code becomes part of the text key, so a new code needs a text under
    // "validation". With a valid order the whole expression is false and the order goes out.
    const refusal = isUnavailable ? 'modelUnavailable' : !verdict.ok && `validation.${verdict.error}`;
    if (refusal) useToastStore.getState().addToast({ message: text(refusal), tone: 'warning' });
    else await onGenerate();
  }

  const seconds = (length: number) => t('assets.sfx.duration', { seconds: length });
  // A resultDuration that is missing or 0 gives way to the ordered duration, both for the player
  // and for the facts. The model setting goes away when the music model is unavailable, as the
  // notice above then says what is wrong.
  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={
        resultAudioPath && (
          <SoundResult
            url={resultAudioPath}
            seconds={data.resultDuration || duration}
            downloadTitle={text('downloadAudio')}
            facts={[
              [text('duration'), seconds(Math.round(data.resultDuration || duration))],
              ['BPM', String(bpm)],
            ]}
          />
        )
      }
      againLabel={text('regenerate')}
      againFailed=""
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: !isUnavailable,
        hint: text('modelUnavailable'),
        onStart: generate,
      }}
    >
      {/* Before anybody writes a song for nothing. */}
      {isUnavailable && <Notice tone="warning">{text('modelUnavailable')}</Notice>}
      {/* Also of a fill that failed: the node is not at fault itself. */}
      {errorMessage && status !== 'error' && <Notice tone="danger">{errorMessage}</Notice>}
      <TypedText
        label={text('caption')}
        placeholder={text('captionPlaceholder')}
        text={caption}
        rows={2}
        isRequired
      />
      <TypedText
        label={text('lyrics')}
        placeholder={text('lyricsPlaceholder')}
        text={lyrics}
        rows={10}
        isRequired
      />
      <section className="music-panel__pairs">
        <div>
          <FormLabel>{text('duration')}</FormLabel>
          <NumberField
            label={text('duration')}
            {...AI_MUSIC_DURATION_RANGE}
            value={duration}
            onChange={(duration) => onUpdate({ duration })}
          />
        </div>
        <div>
          <FormLabel>BPM</FormLabel>
          <NumberField
            label="BPM"
            {...AI_MUSIC_BPM_RANGE}
            value={bpm}
            onChange={(bpm) => onUpdate({ bpm })}
          />
        </div>
        <div>
          <FormLabel>{text('timeSignature')}</FormLabel>
          <Select
            label={text('timeSignature')}
            value={data.timesignature}
            options={AI_MUSIC_TIME_SIGNATURES.map((value) => ({ value, label: `${value}/4` }))}
            onChange={(timesignature) => onUpdate({ timesignature })}
          />
        </div>
        <div>
          <FormLabel>{text('language')}</FormLabel>
          <Select
            label={text('language')}
            value={data.language}
            options={AI_MUSIC_LANGUAGES.map((value) => ({ value, label: text(`languageOptions.${value}`) }))}
            onChange={(language) => onUpdate({ language })}
          />
        </div>
        <div>
          <FormLabel>{text('tags')}</FormLabel>
          <TagsField data={data} onUpdate={onUpdate} />
        </div>
        <div>
          <FormLabel>{text('seed')}</FormLabel>
          <SeedField data={data} onUpdate={onUpdate} />
        </div>
      </section>
      <TypedText
        label={text('negativePrompt')}
        placeholder={text('negativePromptPlaceholder')}
        text={unwanted}
        rows={2}
      />
      {!isUnavailable && (
        <Settings>
          <ModelSetting
            type="sfx"
            only={AI_MUSIC_MODEL_ID}
            model={modelToOrder}
            onUpdate={onUpdate}
            label={text('model')}
          />
        </Settings>
      )}
    </GenerationPanel>
  );
}

function TagsField({ data, onUpdate }: Pick<Music, 'data' | 'onUpdate'>) {
  const { t } = useTranslation();
  // The stored list joined again would swallow a comma that was just typed: "retro," is stored as
  // one tag and would come back as "retro". The typed text therefore has to stay in the field
  // until it is left.
  const field = useTypedField({
    shown: data.tags.join(', '),
    basis: undefined,
    onType(typed) {
      // Both the plain and the full-width comma part the tags. Trimmed pieces that are empty
      // become an empty list, which flatMap drops: "retro, calm，" gives "retro" and "calm".
      const tags = typed.split(/[,，]/).flatMap((tag) => tag.trim() || []);
      // Cutting comes after the empty pieces are gone, so they take no place from real tags. What
      // is beyond the limit falls off at the end.
      onUpdate({ tags: tags.slice(0, AI_MUSIC_MAX_TAGS) });
    },
  });
  return (
    <Input
      aria-label={t('canvas.aiMusic.tags')}
      placeholder={t('canvas.aiMusic.tagsPlaceholder')}
      {...field}
    />
  );
}

/** Without a seed each piece is another one. */
function SeedField({ data, onUpdate }: Pick<Music, 'data' | 'onUpdate'>) {
  const { t } = useTranslation();
  const { min, max } = AI_MUSIC_SEED_RANGE;
  // Compared with undefined and not by truth, because 0 would otherwise look like no seed at all.
  const field = useTypedField({
    shown: data.seed === undefined ? '' : String(data.seed),
    basis: undefined,
    // Emptiness has to be asked first: Number('') is 0, which would quietly fix the seed. Other
    // input is rounded and held in the range, so 3000000000 is stored as 2147483647.
    onType: (typed) =>
      onUpdate({ seed: typed.trim() === '' ? undefined : roundAndClamp(Number(typed), min, max) }),
  });
  return (
    <Input
      type="number"
      min={min}
      max={max}
      aria-label={t('canvas.aiMusic.seed')}
      placeholder={t('canvas.aiMusic.seedPlaceholder')}
      {...field}
    />
  );
}
