/*
 * Shows the publish document of the open place, either rendered or in an editor, next to the panel
 * that sends it out. The text lives in the store of text documents, the typed title and the
 * outcome in the publications store, so neither depends on this component staying mounted. Edit
 * mode is no state of its own but follows from a typed title or unsaved text. Publishing hands the
 * pack function to the store; pack first stores what is pending and then reads the stores afresh.
 */
import { FileText, RefreshCw } from 'lucide-react';
import { type ReactNode, useCallback } from 'react';
import { messageOf } from '../../../common/errors';
import { htmlImagesToMarkdown } from '../../../common/markdown/articlePictures';
import { stageDocumentFileName } from '../../../common/pipeline';
import { type Place, type ProjectRecord, placeFields, placeKey } from '../../../common/project';
import { ARTICLE_STEP } from '../../../common/workflow';
import { useTranslation } from '../../language';
import { showNotification, textKey, usePlace, useProjectStore, useUnsavedTexts } from '../../stores';
import { Button, EmptyState, IconButton, Input, MarkdownView, Notice, Spinner } from '../../widgets';
import { DocumentEditor } from '../documents/DocumentEditor';
import { OtherVersionNotice } from '../documents/OtherVersionNotice';
import { useStageSource } from '../documents/stageSource';
import { isUnsaved } from '../documents/TextDocument';
import { useSaveShortcut } from '../documents/useSaveShortcut';
import { useTextDocument } from '../documents/useTextDocument';
import { useTextDocuments } from '../documents/useTextDocuments';
import { localImageUrl } from '../markdown/documentImages';
import { PublishPanel } from './PublishPanel';
import { packArticle } from './packArticle';
import { publicationOf, usePublications } from './usePublications';
import '../documents/EditorPage.css';
import './PublishPreview.css';

/**
 * Names the stage whose document is read here. PublishCover writes the cover to the same stage,
 * which is why reading this source again brings the new cover.
 */
const STAGE = 'publish';
/** What may go out from here, and can be open in an editor of its own, too. */
const FILES = [STAGE, ARTICLE_STEP].map(stageDocumentFileName);

interface PublishPreviewProps {
  /** Stands in the place of the page's name. */
  title: ReactNode;
}

/** The article of the open project as it will go out, and the way to the platforms. */
export function PublishPreview({ title }: PublishPreviewProps) {
  const { t } = useTranslation();
  const place = usePlace();
  const project = useProjectStore((state) => state.activeProject);
  // The key makes React mount a new Article for another place, so nothing that its hooks hold is
  // carried over from the one before.
  if (place && project)
    return <Article key={placeKey(place)} title={title} place={place} project={project} />;
  return <EmptyState title={t('publishing.noProject')} />;
}

function Article({ title, place, project }: PublishPreviewProps & { place: Place; project: ProjectRecord }) {
  const { t } = useTranslation();
  const { projectId } = place;
  const key = placeKey(place);
  // The source says which document to read, save or discard; the header is where the cover comes
  // from.
  const { source, header } = useStageSource(place, STAGE);
  const document = useTextDocument(projectId, source);
  const publication = usePublications(({ publications }) => publicationOf(publications, key));
  const { change, publish } = usePublications.getState();
  const { read, save, discard } = useTextDocuments.getState();
  const topic = project.topic ?? '';
  const { folder } = source;
  // Subscribed to, unlike the actions above, so the warning about text typed elsewhere comes and
  // goes while this page is open.
  const unsaved = useUnsavedTexts(({ keys }) => keys);
  const typedElsewhere = FILES.filter((path) => unsaved.includes(textKey({ ...placeFields(place), path })));

  // Text that was typed and never saved is still there, also after a restart.
  const isEditing = publication.title !== undefined || isUnsaved(document);
  // An emptied field is '' and not undefined, so it stays empty instead of jumping back to the
  // topic, and the page stays in edit mode.
  const typedTitle = publication.title ?? topic;
  // White space alone counts as blank: the content check fails, and neither saving nor editing is
  // offered.
  const isBlank = document.content.trim() === '';

  /** False when something is not stored; the page says why. */
  async function store(): Promise<boolean> {
    // The save button is disabled for a blank text, but the keyboard shortcut gets here all the
    // same.
    if (isBlank) return false;
    try {
      const wanted = typedTitle.trim();
      // An emptied title keeps the project's present name, and one that differs only by outer
      // spaces is no change: " Tea " against "Tea" renames nothing.
      if (wanted !== '' && wanted !== topic) {
        // Comes before the text is saved. If it throws, the text is left unsaved and the typed
        // title is kept, so the user can try again from where he was.
        await useProjectStore.getState().renameProject(projectId, projectId, wanted);
      }
    } catch (error) {
      const text = messageOf(error, t('publishing.tryLater'));
      // Goes to the publications store, where the panel shows it as a notice and pack finds the
      // reason for its error.
      change(key, { outcome: { tone: 'danger', title: t('common.saveFailed'), text } });
      return false;
    }
    // On false the typed title is not cleared, so the page stays in edit mode.
    if (!(await save(source))) return false;
    // Runs only after both parts are stored. Clearing the title ends edit mode, provided the
    // document has no unsaved text left; undefined is needed for that, as '' would count as a
    // typed title.
    change(key, { title: undefined, outcome: undefined });
    return true;
  }
  async function storeAndTell(): Promise<void> {
    if (await store()) showNotification(t('publishing.saved'), t('publishing.savedText'));
  }
  // Outside edit mode the shortcut does nothing, so no message claims that something was saved.
  useSaveShortcut(() => {
    if (isEditing) void storeAndTell();
  });

  // Builds the article at the moment of publishing. Pending edits are stored first, and when that
  // fails it throws, so an older text is not packed in their place.
  async function pack() {
    if (isEditing && !(await store())) {
      // Read from the store again, because the publication of this render dates from before
      // store() wrote its outcome. A failed rename leaves its reason there; without any outcome
      // the general text is used.
      const { outcome } = publicationOf(usePublications.getState().publications, key);
      throw new Error(outcome?.text ?? t('publishing.notSaved'));
    }
    // Taken from the store for the same reason: saving may have changed the document since this
    // render. The rendered one serves only when the store has no entry for this source.
    const { content } = useTextDocuments.getState().documents[source.key] ?? document;
    const named = useProjectStore.getState().activeProject;
    // The title comes from the active project, as store() may just have renamed it. If another
    // project was opened during the wait, the ids differ and the topic of this render is used, so
    // the article does not go out under the other project's name.
    return packArticle({
      projectId,
      folder,
      title: (named?.id === projectId && named.topic) || topic,
      markdown: content,
      cover: header?.coverImage,
    });
  }

  // A failed save is shown before a failed read, as only one message has room.
  const error = document.saveError ?? document.readError;
  // Unsaved text counts even without a file, so it stays within reach instead of giving way to the
  // empty page.
  const hasText = document.exists || isUnsaved(document);
  // Only pictures are turned into addresses that the page can load; links stay as written, and so
  // does a picture for which localImageUrl gives nothing. The callback keeps its identity until
  // the project or folder changes, so MarkdownView is not handed a new function on each render.
  const toPageAddress = useCallback(
    (address: string, kind: 'link' | 'picture') =>
      (kind === 'picture' && localImageUrl(address, projectId, folder)) || address,
    [projectId, folder],
  );

  return (
    <section className="publish">
      <header className="video-preview__head">
        {title}
        {isEditing ? (
          <Input
            className="publish__title"
            aria-label={t('publishing.title')}
            placeholder={t('publishing.titlePlaceholder')}
            value={typedTitle}
            disabled={document.isSaving}
            onChange={({ target }) => change(key, { title: target.value })}
          />
        ) : (
          <p className="tl-one-line">{topic}</p>
        )}
        <IconButton label={t('publishing.reload')} onClick={() => void read(source)}>
          <RefreshCw size={16} />
        </IconButton>
      </header>
      {document.isLoading ? (
        <Spinner label={t('pipeline.loading')} />
      ) : hasText ? (
        <div className="publish__body">
          <div className="publish__text">
            {isEditing ? (
              <DocumentEditor source={source} document={document} />
            ) : (
              <div className="publish__paper">
                <MarkdownView
                  className="publish__article"
                  content={htmlImagesToMarkdown(document.content)}
                  urlTransform={toPageAddress}
                />
              </div>
            )}
            <div className="editor-page__messages">
              {error && <Notice tone="danger">{error}</Notice>}
              {typedElsewhere.length > 0 && (
                <Notice tone="warning">
                  {t('publishing.typedElsewhere', {
                    names: typedElsewhere.join(t('chat.interrupted.separator')),
                  })}
                </Notice>
              )}
              <OtherVersionNotice source={source} document={document} />
            </div>
          </div>
          <PublishPanel
            place={place}
            cover={header?.coverImage}
            checks={{
              title: (typedTitle.trim() || topic.trim()) !== '',
              cover: !!header?.coverImage,
              content: !isBlank,
            }}
            isEditing={isEditing}
            onCover={() => read(source)}
            onPublish={() => void publish(key, pack)}
          >
            {isEditing ? (
              <>
                <Button
                  tone="primary"
                  disabled={document.isSaving || isBlank || document.otherContent !== undefined}
                  onClick={() => void storeAndTell()}
                >
                  {t(document.isSaving ? 'common.saving' : 'common.save')}
                </Button>
                <Button
                  disabled={document.isSaving}
                  onClick={() => {
                    // Cancelling takes both steps, since edit mode rests on either of two things:
                    // discard drops the typed text, and the change below drops the typed title.
                    discard(source);
                    // Also clears the outcome, so the notice of a failed save does not outlive the
                    // edits it spoke of.
                    change(key, { title: undefined, outcome: undefined });
                  }}
                >
                  {t('common.cancel')}
                </Button>
              </>
            ) : (
              <Button disabled={isBlank} onClick={() => change(key, { title: topic })}>
                {t('publishing.edit')}
              </Button>
            )}
          </PublishPanel>
        </div>
      ) : (
        <EmptyState
          icon={<FileText size={28} strokeWidth={1.4} />}
          title={t('publishing.noDocument')}
          text={error ?? t('publishing.noDocumentText')}
        />
      )}
    </section>
  );
}
