import { Download, Trash2 } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { Persona } from '../../../common/personas';
import { useTranslation } from '../../language';
import { messageOf } from '../../stores';
import { Button, Dialog, Field, Input, Notice, Tabs } from '../../widgets';
import { downloadText } from './downloadText';
import { CharacterFields, PersonalityFields, PlatformTemplateFields } from './PersonaFields';
import { type PersonaForm, toPersonaContent, toPersonaForm } from './personaForm';
import { usePersonaStore } from './usePersonaStore';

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
  const [form, setForm] = useState(() => toPersonaForm(persona));
  const [isBusy, setIsBusy] = useState(false);
  const [savedForm, setSavedForm] = useState<PersonaForm>();
  const [isDeleting, setIsDeleting] = useState(false);
  const [failure, setFailure] = useState('');
  const store = usePersonaStore.getState();
  const Fields = SUB_TABS[tab];

  function change(fields: Partial<PersonaForm>) {
    setForm((last) => ({ ...last, ...fields }));
  }

  async function attempt(work: () => Promise<unknown>) {
    setIsBusy(true);
    setFailure('');
    await work().catch((error) => setFailure(messageOf(error, t('common.saveFailed'))));
    setIsBusy(false);
  }

  function save(event: FormEvent) {
    event.preventDefault();
    if (!form.name) return setFailure(t('persona.nameRequired'));
    const content = toPersonaContent(form);
    void attempt(async () => {
      if (id) {
        await store.update(id, content);
        setSavedForm(form);
      } else {
        await store.create(content);
        onClose();
      }
    });
  }

  return (
    <form className="persona-editor" onSubmit={save}>
      <header className="persona-editor__head">
        <h2>
          {t(id ? 'persona.edit' : 'persona.create')}: {form.name || t('persona.new')}
        </h2>
        {id && (
          <>
            <Button
              onClick={() =>
                attempt(async () => downloadText(await store.exportPersona(id), `persona-${id}.json`))
              }
            >
              <Download size={14} />
              {t('persona.export')}
            </Button>
            <Button tone="danger" onClick={() => setIsDeleting(true)}>
              <Trash2 size={14} />
              {t('persona.delete')}
            </Button>
          </>
        )}
      </header>
      <div className="persona-editor__names">
        <Field label={t('persona.name')}>
          <Input
            autoFocus={!id}
            value={form.name}
            placeholder={t('persona.name')}
            onChange={(event) => change({ name: event.target.value })}
          />
        </Field>
        <Field label={t('persona.description')}>
          <Input
            value={form.description}
            placeholder={t('persona.description')}
            onChange={(event) => change({ description: event.target.value })}
          />
        </Field>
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
        <Button type="submit" tone="primary" disabled={isBusy}>
          {t('persona.save')}
        </Button>
        <Button onClick={onClose}>{t('persona.cancel')}</Button>
        <span role="status">{savedForm === form && t('common.saved')}</span>
      </footer>
      {id && isDeleting && (
        <Dialog
          title={t('persona.delete')}
          onClose={() => setIsDeleting(false)}
          footer={
            <>
              <Button onClick={() => setIsDeleting(false)}>{t('common.cancel')}</Button>
              <Button
                tone="danger"
                disabled={isBusy}
                onClick={() => {
                  setIsDeleting(false);
                  void attempt(async () => {
                    await store.remove(id);
                    onClose();
                  });
                }}
              >
                {t('common.delete')}
              </Button>
            </>
          }
        >
          <p>{t('persona.deleteConfirm')}</p>
        </Dialog>
      )}
    </form>
  );
}
