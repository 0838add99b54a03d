/*
 * Edits a multi-speaker dialogue node and starts its generation. The project's characters are
 * split by whether they have a usable voice: those with one can be mentioned in the script, the
 * others are offered in the menu that gives them one. Script and cast depend on each other through
 * the speaker tags, so edits of the script and removals from the cast both go through change. The
 * model check and the validation together decide whether generation may start.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import {
  type DialogueCastMember,
  MAX_DIALOGUE_SPEAKERS,
  removeDialogueCastMember,
  validateMultiDialogue,
} from '../../../common/generation';
import type { SeriesCharacter } from '../../../common/series';
import { useTranslation } from '../../language';
import { useProjectStore, useSeries, useSeriesStore, useSettingsStore } from '../../stores';
import { DeleteDialog, IconButton, Thumbnail, useToastStore } from '../../widgets';
import { FormLabel, MissingModel, Setting, Settings, useAvailability, usePrompt } from '../fields';
import { GenerationPanel } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import { SoundResult } from '../sound/SoundResult';
import { GiveVoiceMenu } from './GiveVoiceMenu';
import { MentionScriptEditor } from './MentionScriptEditor';
import './AiMultiDialoguePropertiesPanel.css';

/** Has a script spoken by up to eight characters, each in a voice of its own. */
export function AiMultiDialoguePropertiesPanel(props: NodePanelProps<'aiMultiDialogue'>) {
  const { data, onUpdate, onGenerate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiMultiDialogue.${key}`);
  const { cast, resultAudioPath } = data;
  const isBusy = data.status === 'generating';
  // The validation, the removal and the editor all read script.typed and not data.scriptText, so
  // they work on the same text that is in the field.
  const script = usePrompt(data.scriptText, (scriptText) => onUpdate({ scriptText }));
  const model = useAvailability(useSettingsStore.getState().checkIndextts2McAvailable);
  const tell = (message: string) => useToastStore.getState().addToast({ message, tone: 'warning' });

  const projectId = useProjectStore((state) => state.activeProject?.id);
  const { characters } = useSeries(projectId);
  // Both are needed: a ready status with an address that is missing or only blanks still counts as
  // no voice. Because ready and voiceless use this one test, a character is in exactly one of
  // them.
  const hasVoice = ({ voiceStatus, referenceAudioUrl }: SeriesCharacter) =>
    voiceStatus === 'ready' && Boolean(referenceAudioUrl?.trim());
  const ready = characters.filter(hasVoice);
  const voiceless = characters.filter((character) => !hasVoice(character));
  // Loads the characters again for each project; without a project there is nothing to load.
  useEffect(() => {
    if (projectId) void useSeriesStore.getState().loadCharacters(projectId);
  }, [projectId]);

  // Takes over script and cast, writing only what differs. The cast is compared by identity, so
  // typing, which passes the same object back, writes the text alone. The cast goes first, so a
  // new tag such as [s2] is not handed on before the speaker it belongs to.
  function change(scriptText: string, nextCast: DialogueCastMember[]): void {
    if (nextCast !== cast) onUpdate({ cast: nextCast });
    if (scriptText !== script.typed) script.change(scriptText);
  }

  // The member whose removal waits for confirmation; undefined keeps the dialog closed.
  const [leaving, setLeaving] = useState<DialogueCastMember>();
  // The helper returns a script along with the cast, and both must be taken over, or the tags in
  // the text and the speakers could fall out of step.
  function remove({ characterId }: DialogueCastMember): void {
    const left = removeDialogueCastMember(cast, script.typed, characterId);
    change(left.scriptText, left.cast);
  }

  // Runs on each render with the text as typed, so the button and its hint follow the typing.
  const verdict = validateMultiDialogue({ scriptText: script.typed, cast });
  // A missing model comes before any error in the script, so the text inside MissingModel is the
  // model's reason and not one about the script. During the check the model gives no refusal, and
  // the button is held back by isChecking instead. A validation error becomes the end of a
  // translation key.
  const refusal =
    !model.isAvailable && !model.isChecking
      ? model.error || text('modelUnavailable')
      : verdict.ok
        ? undefined
        : text(`validation.${verdict.error}`);
  return (
    <GenerationPanel
      node={props}
      label={text('title')}
      placeholder={text('labelPlaceholder')}
      tabNames={{ prompt: text('script'), result: text('result') }}
      result={
        resultAudioPath && (
          <SoundResult
            url={resultAudioPath}
            seconds={data.resultDuration}
            downloadTitle={text('downloadAudio')}
          />
        )
      }
      againLabel={text('regenerate')}
      staysWithForm
      action={{
        label: text('generate'),
        busyLabel: text('generating'),
        isReady: !model.isChecking && refusal === undefined,
        hint: refusal,
        // A start that is refused tells the reason in a toast and generates nothing.
        onStart: () => (refusal ? tell(refusal) : onGenerate()),
      }}
    >
      <section>
        <FormLabel>
          {text('cast')} ({cast.length}/{MAX_DIALOGUE_SPEAKERS})
        </FormLabel>
        {cast.length === 0 && (
          <p className="dialogue-panel__none">
            {text(ready.length > 0 ? 'mentionPlaceholder' : 'noReadyCharacters')}
          </p>
        )}
        <ul className="dialogue-panel__cast">
          {cast.map((member) => (
            <li key={member.characterId}>
              <span className="dialogue-panel__face">
                {member.avatarUrl && <Thumbnail url={member.avatarUrl} width={28} />}
              </span>
              <b className="tl-figures">s{member.speakerIndex}</b>
              <span className="tl-one-line">{member.name}</span>
              <IconButton label={t('common.remove')} disabled={isBusy} onClick={() => setLeaving(member)}>
                <X size={16} />
              </IconButton>
            </li>
          ))}
        </ul>
        {projectId && voiceless.length > 0 && <GiveVoiceMenu projectId={projectId} characters={voiceless} />}
      </section>
      <section>
        <FormLabel isRequired sign={script.sign}>
          {text('script')}
        </FormLabel>
        <MentionScriptEditor
          value={script.typed}
          cast={cast}
          characters={ready}
          disabled={isBusy}
          label={text('script')}
          placeholder={text('mentionPlaceholder')}
          onChange={change}
          onRefuse={(reason) => tell(text(reason === 'full' ? 'castFull' : 'noReadyCharacters'))}
        />
      </section>
      <Settings>
        <Setting label={text('model')}>{model.isChecking ? text('modelChecking') : data.model}</Setting>
      </Settings>
      {!model.isChecking && !model.isAvailable && <MissingModel>{refusal}</MissingModel>}
      {leaving && (
        <DeleteDialog
          title={leaving.name}
          action={t('common.remove')}
          onClose={() => setLeaving(undefined)}
          onDelete={() => remove(leaving)}
        >
          {text('removeCastConfirm')}
        </DeleteDialog>
      )}
    </GenerationPanel>
  );
}
