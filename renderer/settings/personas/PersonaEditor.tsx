/*
 * Edits one persona in a local form and writes it through the persona store, creating it when
 * there is no id and updating it otherwise. Save, export and delete all run through one wrapper
 * that sets the busy flag and turns an error into the notice on the page. Whether there is unsaved
 * work is decided by comparing form objects by identity, so each edit must make a new object and a
 * save must remember exactly the one it sent.
 */
import { Download, Trash2 } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { Persona } from '../../../common/personas';
import { useTranslation } from '../../language';
import {
  Button,
  DeleteDialog,
  leavePage,
  Notice,
  offerDownload,
  Tabs,
  TextField,
  UnsavedDialog,
  useEscape,
  useLeaveQuestion,
} from '../../widgets';
import { CharacterFields, PersonalityFields, PlatformTemplateFields } from './PersonaFields';
import { type PersonaForm, toPersonaContent, toPersonaForm, withTypedTags } from './personaForm';
import { usePersonaStore } from './usePersonaStore';

/**
 * The keys serve three purposes: the tab values, their order on the page, and the last part of
 * their translation keys.
 */
const SUB_TABS = {
  personality: PersonalityFields,
  character: CharacterFields,
  platformTemplates: PlatformTemplateFields,
};
export type PersonaSubTab = keyof typeof SUB_TABS;

interface PersonaEditorProps {
  /** Absent for a new persona. */
  id?: string;
  persona?: Persona;
  /** The panel keeps it, for whoever edits several personas in a row. */
  tab: PersonaSubTab;
  onTab: (tab: PersonaSubTab) => void;
  onClose: () => void;
}

export function PersonaEditor({ id, persona, tab, onTab, onClose }: PersonaEditorProps) {
  const { t } = useTranslation();
  // Runs on mount only: a persona that changes later does not reset the form, so another persona
  // needs a fresh mount.
  const [form, setForm] = useState(() => toPersonaForm(persona));
  const [isBusy, setIsBusy] = useState(false);
  // Keeps the form object of the first render for good, as the mark of an untouched page.
  const [firstForm] = useState(form);
  const [savedForm, setSavedForm] = useState<PersonaForm>();
  const [isDeleting, setIsDeleting] = useState(false);
  const [failure, setFailure] = useState('');
  // Read without subscribing, since only the store's actions are used here; a change in the store
  // does not render the editor again.
  const store = usePersonaStore.getState();
  const Fields = SUB_TABS[tab];

  function change(fields: Partial<PersonaForm>) {
    setFailure('');
    // Builds on the latest form, so two changes in one event both count. The new object is also
    // what marks the page as edited.
    setForm((last) => ({ ...last, ...fields }));
  }

  // Compares objects, not contents: typing a letter and deleting it again still counts as an edit.
  // After an update the mark moves to the saved form.
  const isTyped = form !== (savedForm ?? firstForm);
  const [leave, stay] = useLeaveQuestion(isTyped);
  // Escape takes the route that can ask about unsaved work first.
  useEscape(() => leavePage(onClose));

  async function attempt(work: () => Promise<unknown>) {
    setIsBusy(true);
    setFailure('');
    // The error is caught here, so the busy flag is cleared on failure too and callers can ignore
    // the promise.
    await work().catch((error) => setFailure(messageOf(error, t('common.saveFailed'))));
    setIsBusy(false);
  }

  // Without an argument, an existing persona stays open after saving and a new one closes. The
  // unsaved dialog passes its own way out.
  function save(thenLeave = id ? undefined : onClose) {
    if (!form.name) return setFailure(t('persona.nameRequired'));
    const whole = withTypedTags(form);
    // The same object is shown, sent and later remembered as saved; with a copy, the page would
    // count as edited right after saving.
    setForm(whole);
    const content = toPersonaContent(whole);
    void attempt(async () => {
      if (id) {
        await store.update(id, content);
        // Set only after the store has accepted the update. Text typed during the wait made
        // another form object, so it still counts as unsaved.
        setSavedForm(whole);
      } else {
        // The page does not learn the new id, so it has to close afterwards; saving the same form
        // again would create a second persona.
        await store.create(content);
      }
      // Reached only when the store call succeeded, so a failed save keeps the page and its text.
      thenLeave?.();
    });
  }

  return (
    <form
      className="persona-editor"
      onSubmit={(event: FormEvent) => {
        // Stops the browser from submitting the form and reloading the page.
        event.preventDefault();
        save();
      }}
    >
      <header className="persona-editor__head">
        <h2 className="tl-one-line">
          {t(id ? 'persona.edit' : 'persona.create')}: {form.name || t('persona.new')}
        </h2>
        {id && (
          <Button
            onClick={() =>
              attempt(async () =>
                offerDownload(await store.exportPersona(id), `persona-${id}.json`, 'application/json'),
              )
            }
          >
            <Download size={16} />
            {t('persona.export')}
          </Button>
        )}
      </header>
      <div className="persona-editor__names">
        <TextField
          label={t('persona.name')}
          autoFocus={!id}
          value={form.name}
          placeholder={t('persona.name')}
          onChange={(name) => change({ name })}
        />
        <TextField
          label={t('persona.description')}
          value={form.description}
          placeholder={t('persona.description')}
          onChange={(description) => change({ description })}
        />
      </div>
      <Tabs
        label={t('persona.edit')}
        value={tab}
        onChange={onTab}
        tabs={(Object.keys(SUB_TABS) as PersonaSubTab[]).map((value) => ({
          value,
          label: t(`persona.${value}`),
        }))}
      />
      <Fields form={form} onChange={change} />
      {failure && <Notice tone="danger">{failure}</Notice>}
      <footer className="persona-editor__foot">
        {id && (
          <Button tone="danger" size="large" onClick={() => setIsDeleting(true)}>
            <Trash2 size={16} />
            {t('persona.delete')}
          </Button>
        )}
        <span role="status">{savedForm === form && t('common.saved')}</span>
        <Button size="large" onClick={onClose}>
          {t('persona.cancel')}
        </Button>
        <Button type="submit" tone="primary" size="large" disabled={isBusy}>
          {t('persona.save')}
        </Button>
      </footer>
      {leave && (
        <UnsavedDialog
          title={form.name || t('persona.new')}
          onClose={stay}
          onDiscard={leave}
          onSave={() => {
            // Closes the question first, so a missing name or a failed save is shown on the page;
            // leaving then happens only after a successful save.
            stay();
            save(leave);
          }}
        />
      )}
      {id && isDeleting && (
        <DeleteDialog
          title={t('persona.delete')}
          onClose={() => setIsDeleting(false)}
          onDelete={() =>
            attempt(async () => {
              // Closing waits for the removal, so a failure leaves the editor open with its
              // message.
              await store.remove(id);
              onClose();
            })
          }
        >
          {t('persona.deleteConfirm')}
        </DeleteDialog>
      )}
    </form>
  );
}
