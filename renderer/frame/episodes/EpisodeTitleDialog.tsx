/*
 * Asks for the title of an episode, either a new one or one to be renamed. Both exported dialogs
 * wrap the same inner one and give it an onSubmit that calls the project store. The inner dialog
 * trims and checks the title, locks itself while the promise runs, then closes, or stays open with
 * a toast when it fails. Closing it with a changed title asks first, while the cancel button
 * leaves at once.
 */
import { type KeyboardEvent, useState } from 'react';
import { useTranslation } from '../../language';
import { explainRefusal, useProjectStore } from '../../stores';
import { Button, Dialog, TextField, UnsavedDialog, useIsMounted, useToastStore } from '../../widgets';

interface EpisodeTitleDialogProps {
  mode: 'add' | 'edit';
  initialTitle?: string;
  /**
   * Also called when the user leaves during a save, so it does not tell that the title was stored.
   */
  onClose: () => void;
  /** When it fails, the dialog stays and says why. */
  onSubmit: (title: string) => Promise<void>;
}

/**
 * Translation keys for each mode; `failure` goes to explainRefusal together with the error.
 */
const MODES = {
  add: {
    heading: 'seriesNavigator.addEpisode',
    submit: 'series.addEpisode.submit',
    failure: 'series.errors.addEpisodeFailed',
  },
  edit: {
    heading: 'series.editEpisode.dialogTitle',
    submit: 'series.editEpisode.submit',
    failure: 'series.errors.renameEpisodeFailed',
  },
};

function EpisodeTitleDialog({ mode, initialTitle = '', onClose, onSubmit }: EpisodeTitleDialogProps) {
  const { t } = useTranslation();
  // initialTitle fills the field on mounting only; a later value does not replace what was typed.
  const [title, setTitle] = useState(initialTitle);
  const [isBusy, setBusy] = useState(false);
  // True while the question about a changed title stands. Both titles are trimmed before they are
  // compared: starting from 'Tea', 'Tea ' closes at once and 'Tea 2' asks.
  const [isLeaving, setLeaving] = useState(false);
  const isShown = useIsMounted();
  const { heading, submit: submitKey, failure } = MODES[mode];
  const tell = (message: string, duration: number) =>
    useToastStore.getState().addToast({ message, duration });

  async function submit(): Promise<void> {
    // Saving from the UnsavedDialog comes through here too. That dialog goes first, so that after
    // an empty title or a failed save the user is back at the field.
    setLeaving(false);
    if (isBusy) return;
    if (!title.trim()) return tell(t('series.errors.titleRequired'), 4000);
    setBusy(true);
    try {
      await onSubmit(title.trim());
      // It may have been left meanwhile, and another one opened.
      if (isShown.current) onClose();
    } catch (error) {
      // The toast lives in a store outside the dialog, so a failure is told even when the dialog
      // was left meanwhile.
      tell(explainRefusal(error, failure), 5000);
      // Only a failure unlocks the dialog, for another try; a success closes it instead.
      setBusy(false);
    }
  }

  function submitByEnter(event: KeyboardEvent): void {
    // The Enter that chooses a Chinese word belongs to the input method.
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) void submit();
  }

  return (
    <>
      <Dialog
        title={t(heading)}
        width={420}
        // Only Escape waits for an answer: a press beside the dialog leaves it, and the saving goes on.
        onEscape={isBusy ? () => {} : undefined}
        onClose={() => (!isBusy && title.trim() !== initialTitle.trim() ? setLeaving(true) : onClose())}
        footer={
          <>
            <Button disabled={isBusy} onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button tone="primary" disabled={isBusy} onClick={() => void submit()}>
              {t(isBusy ? 'common.saving' : submitKey)}
            </Button>
          </>
        }
      >
        <TextField
          label={t('series.addEpisode.titleLabel')}
          placeholder={t('series.addEpisode.titlePlaceholder')}
          value={title}
          disabled={isBusy}
          onChange={setTitle}
          onFocus={({ target }) => target.select()}
          onKeyDown={submitByEnter}
        />
      </Dialog>
      {isLeaving && (
        <UnsavedDialog
          title={t(heading)}
          onClose={() => setLeaving(false)}
          onDiscard={onClose}
          onSave={() => void submit()}
        />
      )}
    </>
  );
}

export function AddEpisodeDialog(props: {
  projectId: string;
  onClose: () => void;
  onCreated: (episodeId: string) => void;
}) {
  return (
    <EpisodeTitleDialog
      mode="add"
      onClose={props.onClose}
      onSubmit={async (title) => {
        const episode = await useProjectStore.getState().addEpisode(props.projectId, title);
        // Runs inside onSubmit, so before onClose, and also when the dialog was left while the
        // episode was being added. An error thrown here would be told as a failed adding.
        props.onCreated(episode.id);
      }}
    />
  );
}

export function RenameEpisodeDialog(props: {
  projectId: string;
  episodeId: string;
  initialTitle: string;
  onClose: () => void;
}) {
  const { projectId, episodeId, initialTitle, onClose } = props;
  return (
    <EpisodeTitleDialog
      mode="edit"
      initialTitle={initialTitle}
      onClose={onClose}
      onSubmit={async (title) => {
        // An unchanged title is sent as well, since submit refuses only an empty one. A rejection
        // passes through to submit, which tells it.
        await useProjectStore.getState().renameEpisode(projectId, episodeId, title);
      }}
    />
  );
}
