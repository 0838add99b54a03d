/*
 * Turns a description into a sound effect, but first looks in the library for one that already
 * fits. The typed words drive a search, whose matches are listed and also announced on the node
 * through the canvas store. While there are matches, the first press on the action merely marks
 * the current words as asked about, and the second one generates. Taking a match from the list
 * goes through the store and ends that question. A press made before the search has ended is
 * remembered and carried out once nothing is found.
 */
import { useEffect, useState } from 'react';
import { audioResultDuration, missingInput } from '../../../common/canvas';
import { useTranslation } from '../../language';
import {
  AI_SFX_DEFAULT_DURATION,
  AI_SFX_MAX_DURATION,
  AI_SFX_MIN_DURATION,
  useCanvasStore,
} from '../../stores';
import { ModelSetting, Settings, usePrompt } from '../fields';
import { GenerationPanel, panelTexts } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { SfxRecommendations } from './SfxRecommendations';
import { SliderSetting } from './SliderSetting';
import { SoundResult } from './SoundResult';
import { TypedText } from './TypedText';
import { useSfxCatalogMatches } from './useSfxCatalogMatches';

/** A sound effect: taken from the library, or made from its description. */
export function AiSfxPropertiesPanel(props: NodePanelProps<'aiSfx'>) {
  const { nodeId, data, onUpdate, onGenerate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiSfx.${key}`);
  const { status, resultAudioPath } = data;
  const prompt = usePrompt(data.prompt, (prompt) => onUpdate({ prompt }));
  // Searches with the words in the field, which may be ahead of the prompt stored in the node.
  const { matches, isLoading } = useSfxCatalogMatches(prompt.typed);
  // The second condition hides matches still in hand from earlier words once the field is empty.
  const hasMatches = matches.length > 0 && prompt.typed.trim() !== '';

  // The node itself tells that the library has something for it.
  const topName = hasMatches && status === 'idle' ? matches[0]!.entry.name : undefined;
  const count = matches.length;
  // Depends on the count and the name rather than on the array, so an equal result in a new array
  // does not announce itself again. The cleanup withdraws the announcement when either changes,
  // when the node leaves 'idle' and when the panel closes.
  useEffect(() => {
    const { setSfxRecommendation } = useCanvasStore.getState();
    if (topName === undefined) return;
    setSfxRecommendation(nodeId, { count, topName });
    return () => setSfxRecommendation(nodeId);
  }, [nodeId, count, topName]);

  // What can be had at once is offered before a new sound is paid for: a second press insists.
  const [askedFor, setAskedFor] = useState<string>();
  // Remembering the words instead of a plain flag means that a question holds for exactly the text
  // it was asked about.
  const hasAsked = askedFor === prompt.typed;
  const isAsking = hasAsked && hasMatches;
  async function generate(): Promise<void> {
    if (hasMatches && !isAsking) return setAskedFor(prompt.typed);
    // Cleared before generating, which also makes isInVain false, so the effect below cannot start
    // a second run for the same press.
    setAskedFor(undefined);
    // isAsking is still the value of the render that was clicked, in spite of the reset above:
    // true when the user turned down an offer, false when there was none.
    await onGenerate({ skipCatalog: isAsking });
  }
  // What was offered may have fitted the words before; for these there is nothing after all.
  const isInVain = hasAsked && !isLoading && !hasMatches;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it ends its own reason
  useEffect(() => {
    if (isInVain) void generate();
  }, [isInVain]);

  const seconds = (duration: number) => t('assets.sfx.duration', { seconds: duration });
  // A missing or zero duration shows the default without writing it into the node.
  const duration = data.duration || AI_SFX_DEFAULT_DURATION;
  return (
    <GenerationPanel
      node={props}
      {...panelTexts(text)}
      result={
        resultAudioPath && (
          <SoundResult
            url={resultAudioPath}
            seconds={audioResultDuration(data)}
            downloadTitle={text('downloadAudio')}
            facts={[[text('duration'), seconds(Math.round(audioResultDuration(data) || duration))]]}
          />
        )
      }
      againLabel={text('regenerate')}
      action={{
        label: text(isAsking ? 'continueAiGenerate' : 'generate'),
        busyLabel: text('generating'),
        isReady: !missingInput('aiSfx', data),
        hint: text('promptPlaceholder'),
        onStart: generate,
      }}
    >
      <TypedText
        label={text('prompt')}
        placeholder={text('promptPlaceholder')}
        text={{
          ...prompt,
          change(typed) {
            // Any edit drops the question, even one that is undone: after "rain", typing a letter
            // and deleting it makes the next press ask again.
            setAskedFor(undefined);
            prompt.change(typed);
          },
        }}
      />
      <SfxRecommendations
        matches={hasMatches ? matches : []}
        isLoading={isLoading}
        query={prompt.typed}
        isAsking={isAsking}
        onAdopt={async (entryId) => {
          setAskedFor(undefined);
          // Refuses to put a library sound in while one is being made. Throwing, rather than
          // returning, lets the list treat it as a failed try.
          if (status === 'generating') throw new Error(text('generating'));
          await useCanvasStore.getState().applyCatalogSfx(nodeId, entryId);
        }}
        onContinueAi={() => void generate()}
      />
      <Settings>
        <ModelSetting type="sfx" model={data.model} onUpdate={onUpdate} label={text('model')} />
        <SliderSetting
          label={text('duration')}
          min={AI_SFX_MIN_DURATION}
          max={AI_SFX_MAX_DURATION}
          value={duration}
          format={seconds}
          onChange={(duration) => onUpdate({ duration })}
        />
      </Settings>
    </GenerationPanel>
  );
}
