/*
 * Makes a new scene node from a name and a text. Both are held in the dialog, whichever tab is
 * open: the input tab edits them, and the file tab lists documents and fills them from the chosen
 * one, then turns back to the input tab. Nothing reaches the canvas store until the user adds the
 * scene, and that also closes the dialog. While either field holds more than blanks, the dialog is
 * told that it must be answered.
 */
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import { parseStageDocument } from '../../../common/pipeline';
import { placeFields, placeKey } from '../../../common/project';
import { useTranslation } from '../../language';
import { dataOf, useCanvasStore, useLoaded, usePlace } from '../../stores';
import { Button, Dialog, Field, Input, Notice, Spinner, Tabs, TextArea } from '../../widgets';
import type { NewNodePlace } from './NewNodePlace';
import './AddChildDialog.css';

/** A text of the user's own, or one of the project's documents, as a new scene. */
export function AddChildDialog({ place, onClose }: { place: NewNodePlace; onClose: () => void }) {
  const { t } = useTranslation();
  // These three live here and not inside the tabs, because a tab's content is unmounted when the
  // other one is shown and typed text would be lost with it.
  const [tab, setTab] = useState<'input' | 'file'>('input');
  const [label, setLabel] = useState('');
  const [content, setContent] = useState('');

  // A name of blanks falls back to the default name, while the text is kept just as typed. The
  // data stands after the place, so nothing in the place can replace it.
  function add() {
    useCanvasStore.getState().addNode({
      kind: 'canvasScene',
      ...place,
      data: { label: label.trim() || t('canvas.addChild.newScene'), content },
    });
    onClose();
  }

  return (
    <Dialog
      title={t('canvas.addChild.title')}
      width={560}
      onClose={onClose}
      mustAnswer={(label + content).trim() !== ''}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" onClick={add}>
            {t('canvas.addChild.add')}
          </Button>
        </>
      }
    >
      <form
        className="add-child"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          // Enter in the search of documents adds no empty text.
          if (tab === 'input') add();
        }}
      >
        <Tabs
          label={t('canvas.addChild.title')}
          value={tab}
          onChange={setTab}
          tabs={[
            { value: 'input', label: t('canvas.addChild.tabInput') },
            { value: 'file', label: t('canvas.addChild.tabFile') },
          ]}
        />
        {tab === 'input' ? (
          <>
            <Field label={t('canvas.addChild.label')}>
              <Input
                value={label}
                placeholder={t('canvas.addChild.labelPlaceholder')}
                onChange={({ target }) => setLabel(target.value)}
              />
            </Field>
            <Field label={t('canvas.addChild.content')}>
              <TextArea
                rows={8}
                value={content}
                placeholder={t('canvas.addChild.contentPlaceholder')}
                onChange={({ target }) => setContent(target.value)}
                onKeyDown={(event) => {
                  // Enter by itself makes a new line in the text, so adding from here takes Ctrl
                  // or Cmd as well.
                  if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) add();
                }}
              />
            </Field>
          </>
        ) : (
          <DocumentList
            onOpen={(document) => {
              // Replaces whatever was typed before with the stage's name and the document's text.
              // The user can still change both before adding.
              setLabel(document.name);
              setContent(document.content);
              setTab('input');
            }}
          />
        )}
      </form>
    </Dialog>
  );
}

/**
 * Splits at both kinds of slash, so paths from Windows work too: docs/plan.md gives plan.md.
 */
const fileNameOf = (path: string) => path.split(/[\\/]/).at(-1) ?? path;

/** The Markdown documents of the project; a chosen one is read. */
function DocumentList({ onOpen }: { onOpen: (document: { name: string; content: string }) => void }) {
  const { t, language } = useTranslation();
  const place = usePlace();
  const [search, setSearch] = useState('');
  const [failure, setFailure] = useState<string>();
  // The loader is keyed by the place, so the list goes with the place it was read for. The loader
  // itself relies on a place being there.
  const list = useLoaded(place ? placeKey(place) : '', async () =>
    dataOf(await appBridge.pipeline.listStageDocuments(placeFields(place!)), t('common.loadFailed')),
  );

  // Reads one document and hands it to the dialog. Errors from the request, the unpacking or the
  // parsing all end as a notice above the list, which stays usable for another try. An old failure
  // needs no clearing after a success, since the dialog then changes tabs and this list is
  // unmounted with its state.
  async function open(path: string, name: string) {
    try {
      const { content } = dataOf(await appBridge.file.open({ path }), t('common.loadFailed'));
      // Its header is for the pipeline.
      onOpen({ name, content: parseStageDocument(content).content });
    } catch (error) {
      setFailure(messageOf(error, t('common.loadFailed')));
    }
  }

  const wanted = search.trim().toLowerCase();
  // Until the list is ready there is nothing to filter. A blank search matches every document;
  // otherwise the file name or the stage id must contain the words, in any case. The folder isn't
  // searched, so a match there would not explain itself in the row.
  const shown = (list.state === 'ready' ? list.value : []).filter(
    ({ path, stageId }) =>
      fileNameOf(path).toLowerCase().includes(wanted) || stageId.toLowerCase().includes(wanted),
  );
  // A failure to open a document goes before a failure to load the list, as it answers the user's
  // latest press.
  const error = failure ?? (list.state === 'failed' ? messageOf(list.error, t('common.loadFailed')) : '');
  return (
    <>
      <Input
        type="search"
        autoFocus
        value={search}
        placeholder={t('canvas.addChild.searchPlaceholder')}
        aria-label={t('canvas.addChild.searchPlaceholder')}
        onChange={({ target }) => setSearch(target.value)}
      />
      {error && <Notice tone="danger">{error}</Notice>}
      <ul className="add-child__list tl-well">
        {list.state === 'loading' && <Spinner label={t('common.loading')} />}
        {shown.map(({ path, stageName, updatedAt }) => (
          <li key={path}>
            <button type="button" onClick={() => void open(path, stageName)}>
              <small>MD</small>
              <span className="tl-one-line">{fileNameOf(path)}</span>
              <time dateTime={updatedAt}>{new Date(updatedAt).toLocaleDateString(language)}</time>
            </button>
          </li>
        ))}
        {list.state === 'ready' && shown.length === 0 && (
          <p>{t(wanted ? 'canvas.addChild.noSearchResults' : 'canvas.addChild.noDocs')}</p>
        )}
      </ul>
      <p className="add-child__hint">{t('canvas.addChild.fileHint')}</p>
    </>
  );
}
