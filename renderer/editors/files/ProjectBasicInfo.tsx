/*
 * Lets the user edit a project's name, type and editing backend, and saves them through the
 * actions of the project store. The form shows the stored values with the user's edits laid over
 * them. Those edits are JSON in the shared text document store, so they survive leaving the page,
 * while the save status lives only as long as the component. A submit sends just the changed
 * values, one after the other, and then empties the edits.
 */
import { RadioGroup } from 'radix-ui';
import { type FormEvent, useId, useMemo, useRef, useState } from 'react';
import { VUDEZI_BRIEF_FILE_NAME } from '../../../common/breakdown';
import { EDITING_BACKENDS, getProjectDefaultEditingBackend } from '../../../common/pipeline';
import { type ProjectRecord, projectFile } from '../../../common/project';
import { useTranslation } from '../../language';
import {
  BASIC_INFO_PATH,
  BASIC_INFO_PROJECT_TYPES,
  dataOf,
  getProjectTypeLabelKey,
  projectTypeOrGeneral,
  textKey,
  useLoaded,
  useProjectStore,
} from '../../stores';
import { Button, FieldGroup, TextField } from '../../widgets';
import type { TextSource } from '../documents/TextSource';
import { useSaveShortcut } from '../documents/useSaveShortcut';
import { useTextDocument } from '../documents/useTextDocument';
import { useTextDocuments } from '../documents/useTextDocuments';
import { EditingBackendSelect } from './EditingBackendSelect';
import { FilePage, type FilePlace } from './FilePage';
import './ProjectBasicInfo.css';

/** Name, type and editing backend of the open project. */
export function ProjectBasicInfo(place: FilePlace) {
  const project = useProjectStore((state) => state.activeProject);
  // Keyed by project, so that another project starts with its own status instead of the last one's
  // "saved" or "failed".
  return project && <BasicInfoPage key={project.id} project={project} {...place} />;
}

/**
 * The values in the form's terms: a missing name becomes an empty text, and a backend that is not
 * in EDITING_BACKENDS falls back to the first one there, so the select has a valid choice.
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

function BasicInfoPage({ project, ...place }: { project: ProjectRecord } & FilePlace) {
  const { t } = useTranslation();
  // Ties the save button to the form: the button stands in the page's head, outside the form
  // element.
  const formId = useId();
  const form = useRef<HTMLFormElement>(null);
  const stored = storedValues(project);
  const types = useTypes(project);
  const { edits, setEdits, isLoading } = useEdits(project.id);
  const [status, setStatus] = useState<'editing' | 'saving' | 'saved' | 'failed' | 'nameless'>('editing');
  // A field without an edit keeps following the project, also when the project changes while the
  // page is open.
  const values = { ...stored, ...edits };
  // An edit counts only while it differs from the project. With the stored name "Tea", typing
  // "Teas" gives ['topic'], and going back to "Tea" gives an empty list.
  const changedIn = (next: Partial<Values>) =>
    (Object.keys(next) as (keyof Values)[]).filter((name) => next[name] !== stored[name]);
  const changed = changedIn(edits);

  // Merges the change, then drops what equals the stored value again, so undoing the last edit by
  // hand leaves nothing unsaved. It also clears the word about an earlier save or a missing name.
  function edit(change: Partial<Values>) {
    const next = { ...edits, ...change };
    setEdits(Object.fromEntries(changedIn(next).map((name) => [name, next[name]])));
    setStatus('editing');
  }

  async function submit(event: FormEvent) {
    event.preventDefault();
    // The save shortcut gets here even when the button is disabled, so an unchanged form has to be
    // stopped here.
    if (changed.length === 0) return;
    const topic = values.topic.trim();
    // The name is checked whichever field changed: a name of three spaces trims to nothing, and
    // then neither type nor backend is saved.
    if (topic === '') return setStatus('nameless');
    const { renameProject, setProjectType, setProjectEditingBackend } = useProjectStore.getState();
    setStatus('saving');
    // The calls run in turn, and the first failure skips the rest. The edits are emptied only
    // after the last one, so after a failure they are still there for another try; what the
    // project has taken on by then no longer counts as changed.
    try {
      if (changed.includes('topic')) await renameProject(project.id, project.id, topic);
      if (changed.includes('projectType')) await setProjectType(project.id, values.projectType);
      if (changed.includes('editingBackend')) {
        await setProjectEditingBackend(project.id, values.editingBackend);
      }
      setEdits({});
      setStatus('saved');
    } catch (error) {
      console.error('[ProjectBasicInfo] Not saved:', error);
      setStatus('failed');
    }
  }

  // Goes through the form's submit event, so the shortcut passes the same checks as the button.
  // While the edits are loading there is no form, and nothing happens.
  useSaveShortcut(() => form.current?.requestSubmit());

  const isSaving = status === 'saving';
  const isDirty = changed.length > 0;
  return (
    <FilePage
      {...place}
      isScrolling
      head={
        <>
          {status === 'failed' ? (
            <span className="editor-page__error" role="alert">
              {t('fileEditor.saveFailed')}
            </span>
          ) : (
            <span className="editor-page__status" role="status">
              {status === 'saved' && t('fileEditor.saved')}
            </span>
          )}
          <Button
            type="submit"
            form={formId}
            tone={isDirty ? 'primary' : 'plain'}
            disabled={isSaving || !isDirty}
          >
            {t(isSaving ? 'fileEditor.saving' : 'fileEditor.save')}
          </Button>
        </>
      }
    >
      {!isLoading && (
        <form ref={form} id={formId} className="tl-sheet basic-info" onSubmit={submit}>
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
              {types.map((type) => (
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
        </form>
      )}
    </FilePage>
  );
}

/** Only what the user changed: the rest follows the project. Like any unsaved text it is kept until it is saved. */
function useEdits(projectId: string) {
  // No file stands behind this source. Its saved text is always empty, so any JSON in the document
  // counts as unsaved and is kept as a draft. The key is the one that ProjectBasicInfoForm uses
  // too, so both forms share their edits.
  const source = useMemo<TextSource>(
    () => ({
      key: textKey({ projectId, path: BASIC_INFO_PATH }),
      read: async () => '',
      write: async () => '',
    }),
    [projectId],
  );
  const { content, isLoading } = useTextDocument(projectId, source);
  // An empty document means no edits, but JSON.parse throws on an empty text, hence the '{}'.
  const edits: Partial<Values> = JSON.parse(content || '{}');
  // No edits are written as an empty text, not as '{}': only that equals the saved text and lets
  // the draft go.
  const setEdits = (next: Partial<Values>) =>
    useTextDocuments.getState().type(source, Object.keys(next).length > 0 ? JSON.stringify(next) : '');
  return { edits, setEdits, isLoading };
}

/**
 * The types that the project has what it takes for: a short drama is made as one, and only a breakdown can be
 * replicated.
 */
function useTypes(project: ProjectRecord): Values['projectType'][] {
  const current = projectTypeOrGeneral(project.projectType);
  const brief = projectFile(project.id, VUDEZI_BRIEF_FILE_NAME);
  const breakdown = useLoaded(project.id, async () => dataOf(await appBridge.file.exists(brief), '').exists);
  // Until the check for the brief is ready, and also when there is none, 'viral-replicate' is left
  // out. The current type is added last in any case, so the radio group can show it: a project of
  // that type without a brief gets it back at the end of the list.
  const types = new Set<Values['projectType']>(BASIC_INFO_PROJECT_TYPES);
  if (breakdown.state !== 'ready' || !breakdown.value) types.delete('viral-replicate');
  if (project.shortDramaProfile) types.add('short-drama');
  return [...types.add(current)];
}
