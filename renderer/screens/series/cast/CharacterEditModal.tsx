/*
 * Edits one character in a dialog whose parts are kept in different ways. Profile fields and
 * prompt live in useCharacterEdits, the voice draft and the reference images in local state, and
 * the picture orders belong to the page. Saving writes the voice, then the profile, and then
 * leaves; generating writes the profile alone, sends the picture order and leaves the editor open.
 * Failures of a save are kept here and shown in the footer, where they take precedence over the
 * refusal that the page passes in.
 */
import { useRef, useState } from 'react';
import { CHARACTER_ROLES, type SeriesCharacter } from '../../../../common/series';
import { MAX_REFERENCE_IMAGES } from '../../../../common/visualSpec';
import { useTranslation } from '../../../language';
import { explainRefusal, useSeriesStore } from '../../../stores';
import {
  Button,
  Dialog,
  Field,
  FieldGroup,
  leavePage,
  Select,
  TextArea,
  TextField,
  UnsavedDialog,
  useLeaveQuestion,
} from '../../../widgets';
import { AnchorSheet } from './AnchorSheet';
import { CharacterVoiceSection } from './CharacterVoiceSection';
import { type CharacterDraft, isVoiceDraftDirty, type VoiceDraft } from './characterDraft';
import { ReferenceImages } from './ReferenceImages';
import type { useAnchorOrders } from './useAnchorOrders';
import { useCharacterEdits } from './useCharacterEdits';
import './editor.css';

interface CharacterEditModalProps {
  projectId: string;
  /**
   * May be replaced by a newer object while the editor is open, so status and picture are read
   * from it at each render and not copied into state.
   */
  character: SeriesCharacter;
  /** Of the page: the card waits with the editor. */
  orders: ReturnType<typeof useAnchorOrders>;
  /** Why the last picture was not made. */
  refusal?: string;
  onClose: () => void;
}

/**
 * The labels are translation keys under shortDrama.characters; they become text when the options
 * are drawn.
 */
const GENDERS = [
  { value: '', label: 'profileGenderUnset' },
  { value: 'male', label: 'profileGenderMale' },
  { value: 'female', label: 'profileGenderFemale' },
] as const;

/** Who a character is, how it looks and how it sounds. */
export function CharacterEditModal(props: CharacterEditModalProps) {
  const { projectId, character, orders, refusal, onClose } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.characters.${key}`);
  const { id, anchorStatus, anchorImageUrl } = character;
  const edits = useCharacterEdits(character);
  const { draft, prompt } = edits;
  // Holds the edits of the newest render. A function that was started earlier and has waited since
  // would otherwise see only the edits of the render in which it was created.
  const latest = useRef(edits);
  latest.current = edits;
  // Undefined means that no change to the voice is waiting, 'clear' that the recording is to be
  // removed, and anything else is a recording to import.
  const [voice, setVoice] = useState<VoiceDraft>();
  // These go along with a picture order and are no part of the saved character. They do not count
  // in isDirty, so picking one neither enables the save button nor raises the question about
  // unsaved changes.
  const [images, setImages] = useState<readonly string[]>([]);
  const [isSaving, setSaving] = useState(false);
  const [saveError, setSaveError] = useState<string>();

  // Either source is enough: the stored status covers a picture that is being made, whoever began
  // it, and isSending covers the order that this page has just sent.
  const isGenerating = anchorStatus === 'generating' || orders.isSending(id);
  const isVoiceChanged = isVoiceDraftDirty(character, voice);
  const isDirty = edits.isDirty || isVoiceChanged;
  // While the question is open, leave is the function that carries out the departure, and its
  // presence shows the UnsavedDialog; stay withdraws the question.
  const [leave, stay] = useLeaveQuestion(isDirty);
  // An error of the last save hides the older refusal of a picture. Once saveError is reset, the
  // refusal shows again if there still is one.
  const failure = saveError ?? refusal;
  const hasRoom = images.length < MAX_REFERENCE_IMAGES;
  const portrait =
    edits.keepsFace && hasRoom && anchorImageUrl?.startsWith('asset://') ? anchorImageUrl : undefined;

  // Goes around edits.change so that the message about a failed save disappears as soon as a
  // profile field is touched.
  function change(field: Partial<CharacterDraft>): void {
    setSaveError(undefined);
    edits.change(field);
  }

  /** As the fields are now: a recording can take its time, and its user types on. */
  async function saveProfile(): Promise<void> {
    // This isDirty belongs to the profile fields alone and hides the outer one, which counts the
    // voice too. With only a new recording waiting, nothing is written here.
    const { isDirty, changes, forgetWritten } = latest.current;
    if (!isDirty) return;
    await useSeriesStore.getState().updateCharacter(projectId, id, changes);
    // Comes after the write: if updateCharacter throws, this line is not reached and the fields
    // still count as changed, so the user can try again.
    forgetWritten();
  }

  /** The voice comes first: it is the part that can be refused. */
  async function saveVoice(): Promise<void> {
    // The actions are taken from the store at the time of the call, without subscribing the dialog
    // to it.
    const { clearCharacterReferenceAudio, importCharacterReferenceAudio } = useSeriesStore.getState();
    if (!isVoiceChanged || !voice) return;
    if (voice === 'clear') await clearCharacterReferenceAudio(projectId, id);
    else await importCharacterReferenceAudio(projectId, id, voice);
    // Drops the draft once it is carried out. If the profile then fails to save, the next attempt
    // finds no voice draft and does not import the same recording twice.
    setVoice(undefined);
  }

  // The save button leaves through onClose; the UnsavedDialog passes its own leave function, so
  // that the departure the user had asked for goes on after the save.
  async function save(thenLeave = onClose): Promise<void> {
    // Withdraws the question first. If the save is turned down below or fails, the user is back in
    // the editor, where the message stands.
    stay();
    // Repeats the conditions of the save button, because the UnsavedDialog calls this too and
    // knows nothing of them. A character without a name is not saved that way either.
    if (isSaving || !isDirty || !edits.hasName) return;
    setSaving(true);
    setSaveError(undefined);
    try {
      await saveVoice();
      await saveProfile();
      thenLeave();
    } catch (error) {
      // isSaving is reset only on failure. After success the editor is left, and the button stays
      // disabled until it is gone.
      setSaveError(`${t('fileEditor.saveFailed')} · ${explainRefusal(error)}`);
      setSaving(false);
    }
  }

  /** The editor stays: the picture comes into it. */
  async function generate(): Promise<void> {
    setSaveError(undefined);
    // The profile is written inside the order and before the picture is asked for, so a failed
    // write keeps the request from being sent. The prompt, the images and the portrait are those
    // of the moment of the press, while saveProfile reads the newest fields. A waiting voice draft
    // is not touched and stays unsaved.
    await orders.order(id, async () => {
      await saveProfile();
      await useSeriesStore.getState().generateCharacterAnchor(projectId, id, {
        prompt: edits.ownPrompt,
        referenceImages: images,
        keepsFace: portrait !== undefined,
      });
    });
  }

  return (
    <>
      <Dialog
        title={text('editProfile')}
        width={1040}
        mustAnswer={isSaving}
        onClose={() => leavePage(onClose)}
        footer={
          <>
            {failure && (
              <span className="character-editor__failure" role="alert">
                {failure}
              </span>
            )}
            <Button onClick={onClose}>{t('common.cancel')}</Button>
            <Button
              disabled={isGenerating || !prompt.trim() || !edits.hasName}
              onClick={() => void generate()}
            >
              {text(isGenerating ? 'generatingAnchor' : 'generateAnchor')}
            </Button>
            <Button
              tone="primary"
              disabled={!isDirty || isSaving || !edits.hasName}
              onClick={() => void save()}
            >
              {isSaving ? t('fileEditor.saving') : text('saveProfile')}
            </Button>
          </>
        }
      >
        <div className="character-editor">
          <AnchorSheet url={anchorImageUrl} name={draft.name} status={anchorStatus} isMaking={isGenerating} />
          <div className="character-editor__form">
            <div className="character-editor__profile">
              <TextField
                label={text('profileName')}
                placeholder={text('profileNamePlaceholder')}
                value={draft.name}
                onChange={(name) => change({ name })}
              />
              <TextField
                label={text('profileAge')}
                placeholder={text('profileAgePlaceholder')}
                value={draft.age}
                onChange={(age) => change({ age })}
              />
              <FieldGroup label={text('profileGender')}>
                <Select
                  label={text('profileGender')}
                  placeholder={text('profileGenderPlaceholder')}
                  value={draft.gender}
                  options={GENDERS.map(({ value, label }) => ({ value, label: text(label) }))}
                  onChange={(gender) => change({ gender })}
                />
              </FieldGroup>
              <TextField
                label={text('profileIdentity')}
                placeholder={text('profileIdentityPlaceholder')}
                value={draft.identity}
                onChange={(identity) => change({ identity })}
              />
              <FieldGroup label={text('profileRole')}>
                <Select
                  label={text('profileRole')}
                  value={draft.role}
                  options={CHARACTER_ROLES.map((value) => ({ value, label: text(`roles.${value}`) }))}
                  onChange={(role) => change({ role })}
                />
              </FieldGroup>
            </div>
            <Field label={text('profileTraits')} hint={text('profileTraitsHint')}>
              <TextArea
                className="character-editor__traits"
                rows={3}
                placeholder={text('profileTraitsPlaceholder')}
                value={draft.fixedTraits}
                onChange={({ target }) => change({ fixedTraits: target.value })}
              />
            </Field>
            <section className="character-editor__group">
              <header>
                <h3>{t('canvas.aiImage.prompt')}</h3>
                {edits.isPromptTyped && (
                  <>
                    <small>{text('anchorPromptOwn')}</small>
                    <Button onClick={edits.buildPrompt}>{text('anchorPromptBuild')}</Button>
                  </>
                )}
              </header>
              <TextArea
                rows={8}
                aria-label={t('canvas.aiImage.prompt')}
                placeholder={text('anchorPromptPlaceholder')}
                value={prompt}
                onChange={({ target }) => edits.typePrompt(target.value)}
              />
            </section>
            <ReferenceImages
              portrait={portrait}
              images={images}
              disabled={isGenerating}
              onChange={setImages}
              onRemovePortrait={edits.letFaceGo}
            />
            <CharacterVoiceSection
              character={character}
              draft={voice}
              disabled={isGenerating || isSaving}
              onChange={(next) => {
                // As in change: a new choice of voice makes the last save error out of date.
                setSaveError(undefined);
                setVoice(next);
              }}
            />
          </div>
        </div>
      </Dialog>
      {leave && (
        <UnsavedDialog title={edits.name} onClose={stay} onDiscard={leave} onSave={() => void save(leave)} />
      )}
    </>
  );
}
