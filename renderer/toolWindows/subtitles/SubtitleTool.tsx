/*
 * Lays out the subtitle window and connects its parts. A path that is dropped or picked goes to
 * the store through take; the store's audioUrl feeds one player, which the waveform, the list and
 * the film share. Recognition fills the store with cues, and these decide whether the heading, the
 * list and the export are shown. A new recognition first asks about corrections that are not
 * saved.
 */
import { AudioLines } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { baseNameOf } from '../../../common/paths';
import { useTranslation } from '../../language';
import { Button, Dialog, FieldError, Notice, useExpiry, usePlayKeys } from '../../widgets';
import { ToolDrop, ToolPath, ToolSource, ToolWindow } from '../frame';
import { formatClipDuration } from '../videoTools';
import { RecognitionForm } from './RecognitionForm';
import { SubtitleList } from './SubtitleList';
import { SubtitleWaveform } from './SubtitleWaveform';
import { useAsrToolStore } from './useAsrToolStore';
import { type CuePlayer, useCuePlayer } from './useCuePlayer';
import './SubtitleTool.css';

/**
 * Looks at the ending of the name alone, in either case: 'talk.MP4' passes, a path without an
 * ending does not.
 */
const RECORDING = /\.(mp4|mov|mkv|webm|avi|mp3|wav|m4a|aac|flac|ogg|wma|opus)$/i;
const STATUS_MS = 4000;

/** The speech of a film or sound file becomes subtitles, which are corrected by ear and written beside it. */
export function SubtitleTool() {
  const { t } = useTranslation();
  // Without a selector, every change in the store renders this component again.
  const tool = useAsrToolStore();
  const { audioPath, audioUrl, wave, status, subtitles } = tool;
  const player = useCuePlayer(audioUrl);
  const frame = useRef<HTMLDivElement>(null);
  usePlayKeys(audioUrl !== '', frame, player.toggle);
  // Stays until the next file is taken, unlike failure, which goes away after STATUS_MS.
  const [refused, setRefused] = useState('');
  const [failure, setFailure] = useState('');
  /** What would lose corrections, until the user has decided. */
  const [waiting, setWaiting] = useState<{ go: () => void }>();

  useExpiry(failure, STATUS_MS, () => setFailure(''));

  function recognise(language: string): void {
    // Kept inside an object when it has to wait: React would call a bare function given to a state
    // setter as an updater, and recognition would start at once.
    const go = () => void tool.transcribe(language);
    // Asks the store at the moment of the click, not the state of the last render.
    if (useAsrToolStore.getState().isUnsaved) setWaiting({ go });
    else go();
  }
  // An empty path is how the clear button lets go of the file.
  function take(path: string): void {
    setRefused('');
    void tool.selectFile(path);
  }
  async function pick(): Promise<void> {
    // Without a path the present file and any refusal stay as they are.
    const path = await tool.pickFile();
    if (path) take(path);
  }
  /** Answers whether the subtitles are in their file. */
  async function save(): Promise<boolean> {
    // An older message must not stand beside the outcome of this attempt.
    setFailure('');
    const result = await tool.downloadSrt();
    if (result && !result.success) setFailure(result.message);
    // No result counts as not saved but shows no message, so whoever waits for the answer does not
    // go on.
    return result?.success ?? false;
  }

  const hasCues = subtitles.length > 0;
  // False for a recording without a picture. The element is used in one of two places, chosen by
  // hasCues, so it is never mounted twice.
  const film = player.hasPicture && <FilmPlace player={player} />;

  return (
    <ToolWindow
      route="asr-tool"
      onFiles={([path = '']) => {
        // Of several dropped files only the first is looked at. An empty drop gives '', which the
        // pattern refuses.
        if (RECORDING.test(path)) take(path);
        else setRefused(t('tools.window.notTaken', { name: baseNameOf(path) }));
      }}
      input={
        <>
          {audioPath && (
            <ToolSource
              name={tool.audioName}
              facts={wave ? formatClipDuration(wave.duration) : t('subtitles.readingWave')}
              film={player.hasPicture ? audioUrl : undefined}
              icon={<AudioLines size={20} />}
              changeLabel={t('subtitles.change')}
              onChange={() => void pick()}
              onClear={() => take('')}
            />
          )}
          <FieldError>{refused}</FieldError>
          <RecognitionForm onStart={recognise} />
          {hasCues && film}
        </>
      }
      head={hasCues && <h2>{t('subtitles.count', { count: subtitles.length })}</h2>}
      foot={
        hasCues && (
          <>
            {tool.exportedPath && <ToolPath path={tool.exportedPath} />}
            <FieldError>{failure}</FieldError>
            <Button tone="primary" size="main" onClick={() => void save()}>
              {t('subtitles.export')}
            </Button>
          </>
        )
      }
    >
      {audioPath ? (
        <div ref={frame} className="subtitles">
          {!hasCues && film}
          {player.isBroken && (
            <Notice tone="warning">
              {t(wave?.duration === 0 ? 'subtitles.unreadable' : 'subtitles.unplayable')}
            </Notice>
          )}
          {wave?.peaks.length ? (
            <SubtitleWaveform wave={wave} player={player} />
          ) : (
            !wave && <div className="cue-wave" />
          )}
          {hasCues && <SubtitleList key={audioPath} player={player} />}
          {!hasCues && (!film || status === 'done') && (
            <p className="subtitles__empty">
              {t(status === 'done' ? 'subtitles.noSpeech' : 'subtitles.empty')}
            </p>
          )}
        </div>
      ) : (
        <ToolDrop
          icon={<AudioLines size={28} />}
          title={t('subtitles.choose')}
          text={t('subtitles.chooseText')}
          onClick={() => void pick()}
        />
      )}
      {waiting && <LossDialog onClose={() => setWaiting(undefined)} onSave={save} onGo={waiting.go} />}
    </ToolWindow>
  );
}

/** Asks before corrections go that no file holds. */
function LossDialog(props: { onClose: () => void; onSave: () => Promise<boolean>; onGo: () => void }) {
  const { onClose, onSave, onGo } = props;
  const { t } = useTranslation();
  return (
    <Dialog
      title={t('subtitles.unsaved')}
      width={380}
      onClose={onClose}
      footer={
        <>
          <Button
            tone="danger"
            onClick={() => {
              // Closing only clears the waiting action in the parent; onGo is already held here
              // and still runs.
              onClose();
              onGo();
            }}
          >
            {t('subtitles.discard')}
          </Button>
          <Button
            tone="primary"
            onClick={async () => {
              // The dialog is gone before the file is written, so a failure can be read in the
              // foot of the window. onGo runs only after a successful save; otherwise the
              // corrections stay and nothing is started.
              onClose();
              if (await onSave()) onGo();
            }}
          >
            {t('subtitles.export')}
          </Button>
        </>
      }
    >
      <p className="tl-dialog__text">{t('subtitles.unsavedText')}</p>
    </Dialog>
  );
}

/** The film stands in the place of the result, and beside it once there is one. It plays on while it moves. */
function FilmPlace({ player: { media } }: { player: CuePlayer }) {
  const place = useRef<HTMLDivElement>(null);
  // The element belongs to the player, not to React, so it is put in by hand. A node has one
  // parent at a time: append moves it here from wherever it was.
  useEffect(() => place.current!.append(media), [media]);
  return <div ref={place} className="subtitles-film" />;
}
