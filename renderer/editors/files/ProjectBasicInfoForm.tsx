/*
 * Edits a project's name, type and editing backend in a plain form, with the save button and
 * messages at its foot. Each change goes as JSON into the shared text document store and comes
 * back from there as edits, which are laid over the project's stored values for display.
 * Submitting calls one project store action per changed value and empties the edits once all have
 * succeeded. The offered types depend on the stored type alone.
 */
import { RadioGroup } from 'radix-ui';
import { type FormEvent, useMemo, useState } from 'react';
import { EDITING_BACKENDS, getProjectDefaultEditingBackend } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  BASIC_INFO_PATH,
  BASIC_INFO_PROJECT_TYPES,
  getProjectTypeLabelKey,
  projectTypeOrGeneral,
  textKey,
  useProjectStore,
} from '../../stores';
import { Button, FieldGroup, Notice, TextField } from '../../widgets';
import type { TextSource } from '../documents/TextSource';
import { useTextDocument } from '../documents/useTextDocument';
import { useTextDocuments } from '../documents/useTextDocuments';
import { EditingBackendSelect } from './EditingBackendSelect';
import './ProjectBasicInfoForm.css';

/** Name, type and editing backend of the open project. */
export function ProjectBasicInfoForm() {
  const project = useProjectStore((state) => state.activeProject);
  // The key gives each project its own form state; the edits are kept apart by project as well,
  // through the key of their source.
  return project && <BasicInfoForm key={project.id} project={project} />;
}

/**
 * Fills the gaps of a project record: no name becomes an empty text, and an unlisted backend
 * becomes the first of EDITING_BACKENDS. Edits are measured against these values, so a filled gap
 * does not count as a change.
 */
function storedValues(project: ProjectRecord) {
  const backend = getProjectDefaultEditingBackend(project);
  return {
    topic: project.topic ?? '',
    projectType: projectTypeOrGeneral(project.projectType),
    editingBackend: EDITING_BACKENDS.find((id) => id === backend) ?? EDITING_BACKENDS[0],
  };
}
type Values = ReturnType<typeof storedValues>;

function BasicInfoForm({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const stored = storedValues(project);
  const { edits, setEdits, isLoading } = useEdits(project.id);
  const [status, setStatus] = useState<'editing' | 'saving' | 'saved' | 'failed' | 'nameless'>('editing');
  const values = { ...stored, ...edits };
  // Names the fields whose value differs from the stored one. If the stored type is A, then {
  // projectType: A } gives an empty list and { projectType: B } gives ['projectType'].
  const changedIn = (next: Partial<Values>) =>
    (Object.keys(next) as (keyof Values)[]).filter((name) => next[name] !== stored[name]);
  const changed = changedIn(edits);

  // Keeps only real differences: choosing B and then A again ends with no edits, which disables
  // the save button. Any edit also takes away the last message.
  function edit(change: Partial<Values>) {
    const next = { ...edits, ...change };
    setEdits(Object.fromEntries(changedIn(next).map((name) => [name, next[name]])));
    setStatus('editing');
  }

  // Enter in the name field submits too, but browsers hold that back while the form's submit
  // button is disabled, as it is without changes or during a save.
  async function submit(event: FormEvent) {
    event.preventDefault();
    const topic = values.topic.trim();
    // A blank name stops the whole save, also when only the type or the backend was changed.
    if (topic === '') return setStatus('nameless');
    const { renameProject, setProjectType, setProjectEditingBackend } = useProjectStore.getState();
    setStatus('saving');
    try {
      // Awaited one by one: if setting the type fails, the new name is already stored, the backend
      // is not tried, and the edits stay for the next attempt.
      if (changed.includes('topic')) await renameProject(project.id, project.id, topic);
      if (changed.includes('projectType')) await setProjectType(project.id, values.projectType);
      if (changed.includes('editingBackend')) {
        await setProjectEditingBackend(project.id, values.editingBackend);
      }
      // Last on purpose: emptied earlier, the edits would be lost if a later call failed.
      setEdits({});
      setStatus('saved');
    } catch (error) {
      console.error('[ProjectBasicInfoForm] Not saved:', error);
      setStatus('failed');
    }
  }

  // Typing before the kept edits are read would make the document unsaved, and the store restores
  // no draft over unsaved text.
  if (isLoading) return null;
  const isSaving = status === 'saving';
  return (
    <form className="tl-sheet basic-info" onSubmit={submit}>
      <TextField
        label={t('documents.spec.projectName')}
        error={status === 'nameless' && t('documents.spec.projectNameRequired')}
        autoComplete="off"
        placeholder={t('documents.spec.projectNamePlaceholder')}
        aria-invalid={status === 'nameless'}
        readOnly={isSaving}
        value={values.topic}
        onChange={(topic) => edit({ topic })}
      />
      <EditingBackendSelect
        value={values.editingBackend}
        onChange={(editingBackend) => edit({ editingBackend })}
        disabled={isSaving}
      />
      <FieldGroup label={t('documents.spec.projectType')}>
        <RadioGroup.Root
          className="basic-info__types"
          aria-label={t('documents.spec.projectType')}
          value={values.projectType}
          onValueChange={(projectType) => edit({ projectType: projectType as Values['projectType'] })}
        >
          {typesFor(stored.projectType).map((type) => (
            <RadioGroup.Item
              key={type}
              value={type}
              className={`basic-info__type project-type-tone--${type}`}
              disabled={isSaving}
            >
              {t(getProjectTypeLabelKey(type) ?? type)}
            </RadioGroup.Item>
          ))}
        </RadioGroup.Root>
      </FieldGroup>
      {status === 'failed' && <Notice tone="danger">{t('fileEditor.saveFailed')}</Notice>}
      <footer className="basic-info__foot">
        <Button type="submit" tone="primary" disabled={isSaving || changed.length === 0}>
          {t(isSaving ? 'fileEditor.saving' : 'fileEditor.save')}
        </Button>
        {status === 'saved' && <span role="status">{t('fileEditor.saved')}</span>}
      </footer>
    </form>
  );
}

/** Only what the user changed: the rest follows the project. Like any unsaved text it is kept until it is saved. */
function useEdits(projectId: string) {
  // Reading and writing touch no file; they only give the store an empty saved text to compare
  // with. Whatever JSON is typed therefore stays unsaved until setEdits({}) makes the text empty
  // again.
  const source = useMemo<TextSource>(
    () => ({
      key: textKey({ projectId, path: BASIC_INFO_PATH }),
      read: async () => '',
      write: async () => '',
    }),
    [projectId],
  );
  const { content, isLoading } = useTextDocument(projectId, source);
  // The empty text of an unedited form is not valid JSON, so it is read as an object without
  // edits.
  const edits: Partial<Values> = JSON.parse(content || '{}');
  const setEdits = (next: Partial<Values>) =>
    useTextDocuments.getState().type(source, Object.keys(next).length > 0 ? JSON.stringify(next) : '');
  return { edits, setEdits, isLoading };
}

/** A short drama can become another type, but nothing becomes a short drama later. */
function typesFor(current: Values['projectType']): readonly Values['projectType'][] {
  const offered: readonly Values['projectType'][] = BASIC_INFO_PROJECT_TYPES;
  // A type that is not on offer is put in front, so that the group has an item for it. The caller
  // passes the stored type, not the edited one: a short drama stays on the list while another type
  // is picked but not yet saved.
  return offered.includes(current) ? offered : [current, ...offered];
}
