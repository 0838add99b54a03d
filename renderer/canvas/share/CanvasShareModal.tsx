/*
 * Asks for a title, a category and a cover and hands them to the share store, which does the work
 * and holds its progress. Since the progress lives in the store, the form only reads from it
 * whether it is busy. A submit first marks the first field that lacks something and goes on only
 * if none does. Success is told by a toast, which doesn't need the dialog; failure goes through a
 * hook that is given the setter of the notice.
 */
import { ImagePlus } from 'lucide-react';
import { type FormEvent, useEffect, useId, useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { ProjectRecord } from '../../../common/project';
import { AssetPickerModal } from '../../editors';
import { useTranslation } from '../../language';
import { useCanvasShareStore, useCanvasStore } from '../../stores';
import {
  Button,
  Dialog,
  Field,
  FieldError,
  FieldGroup,
  Notice,
  ProgressBar,
  Select,
  TextField,
  Thumbnail,
  useFailureTold,
  useIsMounted,
  useToastStore,
} from '../../widgets';
import { type ShareCover, toShareCover } from './shareCover';
import './CanvasShareModal.css';

/**
 * Holds for the title suggested from the topic and for what can be typed, so the suggestion is
 * never longer than the field allows.
 */
const LONGEST_TITLE = 80;

interface CanvasShareModalProps {
  project: ProjectRecord;
  onClose: () => void;
}

/** Hands the stored canvas in as a template for others. It may be closed meanwhile: the work goes on. */
export function CanvasShareModal({ project, onClose }: CanvasShareModalProps) {
  const { t } = useTranslation();
  const { categories, categoriesError, shareProgress } = useCanvasShareStore();
  const { listCategories, shareCanvas } = useCanvasShareStore.getState();
  const [title, setTitle] = useState(project.topic.slice(0, LONGEST_TITLE));
  // Stays undefined until the user picks one; meanwhile the first category counts.
  const [chosen, setChosen] = useState<number>();
  const [cover, setCover] = useState<ShareCover>();
  const [isPicking, setPicking] = useState(false);
  // The field that the last submit found wanting; at most one is marked at a time.
  const [missing, setMissing] = useState<'title' | 'category' | 'cover'>();
  const [failure, setFailure] = useState<string>();
  const tellFailure = useFailureTold(setFailure);
  const isMounted = useIsMounted();
  // The submit button sits in the footer, outside the form, and is tied to it by this id.
  const form = useId();
  useEffect(() => void listCategories(), [listCategories]);

  // Derived on each drawing, not stored: the categories may arrive after the dialog opens, and the
  // first is then chosen by itself.
  const categoryId = chosen ?? categories[0]?.id;
  // As the store knows this, a dialog that is opened again during the work is locked too.
  const isBusy = shareProgress !== null;
  const lacks = { title: !title.trim(), category: categoryId === undefined, cover: !cover };
  // The mark goes as soon as its field is filled, without another submit, because the field must
  // still lack its value.
  const told = (field: keyof typeof lacks) =>
    missing === field && lacks[field] && t(`canvas.share.${field}Required`);

  async function submit(event: FormEvent) {
    event.preventDefault();
    const name = title.trim();
    // Comes before the return below, or nobody would learn why nothing happens. The order is that
    // of the form: without title and cover, the title is marked. If nothing is missing, the old
    // mark is cleared.
    setMissing((['title', 'category', 'cover'] as const).find((field) => lacks[field]));
    setFailure(undefined);
    // Repeats the checks on the values themselves, so that after it the types no longer allow
    // undefined.
    if (!name || categoryId === undefined || !cover || isBusy) return;

    const { addToast } = useToastStore.getState();
    // Read when the form is submitted, not when the dialog opens. Without an episode the key is
    // left out altogether.
    const episodeId = useCanvasStore.getState().loadedEpisodeId;
    try {
      await shareCanvas({
        projectId: project.id,
        ...(episodeId && { episodeId }),
        title: name,
        categoryId,
        coverAssetUrl: cover.url,
        coverMediaType: cover.kind,
      });
      addToast({ message: t('canvas.share.submitSuccess'), tone: 'success' });
      // The dialog may have been closed during the work; calling this then could close one that
      // was opened since.
      if (isMounted.current) onClose();
    } catch (error) {
      tellFailure(messageOf(error, t('canvas.share.submitFailed')));
    }
  }

  const pickButton = (
    <Button size="large" disabled={isBusy} onClick={() => setPicking(true)}>
      {t('canvas.share.pickCover')}
    </Button>
  );
  return (
    <Dialog
      title={t('canvas.share.title')}
      width={480}
      onClose={onClose}
      footer={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button tone="primary" type="submit" form={form} disabled={isBusy}>
            {t(isBusy ? 'canvas.share.submitting' : 'canvas.share.submit')}
          </Button>
        </>
      }
    >
      <form id={form} className="canvas-share" onSubmit={(event) => void submit(event)}>
        <TextField
          label={t('canvas.share.fieldTitle')}
          value={title}
          maxLength={LONGEST_TITLE}
          disabled={isBusy}
          error={told('title')}
          onChange={setTitle}
        />
        <Field
          label={t('canvas.share.fieldCategory')}
          error={told('category') || (categories.length === 0 && categoriesError)}
        >
          <Select
            label={t('canvas.share.fieldCategory')}
            value={categoryId === undefined ? undefined : String(categoryId)}
            options={categories.map(({ id, name }) => ({ value: String(id), label: name }))}
            disabled={isBusy}
            onChange={(id) => setChosen(Number(id))}
          />
        </Field>
        <FieldGroup label={t('canvas.share.fieldCover')}>
          {cover ? (
            <>
              <div className="canvas-share__cover">
                <Thumbnail url={cover.url} width={440} whole />
              </div>
              <div className="canvas-share__pick">
                <span className="tl-one-line">{cover.name}</span>
                {pickButton}
              </div>
            </>
          ) : (
            <div className="canvas-share__cover tl-hollow">
              <ImagePlus />
              {t('canvas.share.coverPlaceholder')}
              {pickButton}
            </div>
          )}
          <FieldError>{told('cover')}</FieldError>
        </FieldGroup>
        {failure && <Notice tone="danger">{failure}</Notice>}
        {shareProgress && <Progress {...shareProgress} />}
      </form>
      {isPicking && (
        <AssetPickerModal
          defaultFilter="image"
          allowedFilters={['image', 'video', 'exports']}
          onClose={() => setPicking(false)}
          onSelect={(asset) => {
            // The cover keeps the url and kind that are sent, and the name that is shown beneath
            // the picture.
            setCover(toShareCover(project.id, asset));
            setPicking(false);
          }}
        />
      )}
    </Dialog>
  );
}

/**
 * Only the upload of assets has a measurable share: 3 of 12 gives 0.25. In other phases the bar
 * gets no share, and the text alone tells what is going on.
 */
function Progress({ phase, current, total }: { phase: string; current: number; total: number }) {
  const { t } = useTranslation();
  const text = t(`canvas.share.phase.${phase}`, { current, total });
  return (
    <div className="canvas-share__progress">
      <ProgressBar label={text} {...(phase === 'uploading_assets' && { share: current / total })} />
      <span className="tl-figures">{text}</span>
    </div>
  );
}
