/*
 * Gathers a picture, a sound and an optional frame size, and orders a video in which the picture
 * speaks the sound. The sound comes from a picked file or from speech made of a text, and
 * `useSound` offers both through one picker, so the order and the readiness check need not tell
 * them apart. `useToolRun` receives the order when the start button is pressed, and its busy state
 * disables the fields meanwhile. The size is kept as typed and turned into numbers just when the
 * order is sent.
 */
import { Image, Mic } from 'lucide-react';
import { useState } from 'react';
import { LIP_SYNC_FRAME, LIP_SYNC_TASK_LABEL } from '../../../common/generation';
import { LIP_SYNC_MODEL } from '../../../common/settings';
import { useTranslation } from '../../language';
import { probeAudioUrlDuration } from '../../stores';
import { Field, FieldError, Input, Tabs } from '../../widgets';
import {
  ModelLine,
  StartButton,
  ToolInput,
  usePickedPicture,
  useToolModel,
  useToolRun,
  useToolTasks,
  VideoToolWindow,
} from '../videoTools';
import { SpeechField } from './SpeechField';
import { useSound } from './useSound';
import './LipSyncTool.css';

/** A portrait speaks a recording, or a text. */
export function LipSyncTool() {
  const { t } = useTranslation();
  const text = (key: string) => t(`tools.lipSync.${key}`);
  const picture = usePickedPicture();
  const sound = useSound();
  // Kept as text so that a field can be empty while it is edited; an empty one shows the default
  // from `LIP_SYNC_FRAME` as its placeholder.
  const [size, setSize] = useState({ width: '', height: '' });
  const model = useToolModel(LIP_SYNC_MODEL, text('noModel'));
  const { tasks } = useToolTasks(LIP_SYNC_TASK_LABEL);
  const audio = sound.picker.file;
  // Both paths in one string, so that it changes when either input does. A missing one counts as
  // empty: `a.png` without a sound gives `a.png,`.
  const run = useToolRun(tasks, [picture.file?.path, audio?.path].join());

  // Used twice: for the sound's entry in `inputs`, and for the `ToolInput` inside the file tab,
  // which blanks the label because the field already shows it above the tabs.
  const soundText = {
    label: text('audio'),
    ask: text('chooseAudio'),
    hint: text('audioHint'),
    change: text('changeAudio'),
    Icon: Mic,
  };

  // For made speech the path is its url, as `useSound` sets it. A duration of 0 or none is not
  // sent on: the sound is probed first, which covers speech whose length the service did not tell.
  async function order() {
    const { path = '', url = '', facts } = audio ?? {};
    return appBridge.lipSync.generate({
      imagePath: picture.file?.path ?? '',
      audioPath: path,
      model: LIP_SYNC_MODEL,
      duration: facts || (await probeAudioUrlDuration(url)),
      width: pixels(size.width),
      height: pixels(size.height),
    });
  }

  // Called as a function, not used as a component: a component defined in here would be a new type
  // on each render, and its input would lose focus at every keystroke.
  const sizeField = (side: 'width' | 'height') => (
    <Field label={text(side)}>
      <Input
        type="number"
        min={1}
        value={size[side]}
        placeholder={String(LIP_SYNC_FRAME[side])}
        disabled={run.isBusy}
        onChange={({ target }) => setSize({ ...size, [side]: target.value })}
      />
    </Field>
  );

  return (
    <VideoToolWindow
      route="lip-sync-video"
      tasks={tasks}
      isBusy={run.isBusy}
      onReset={run.reset}
      inputs={[
        {
          kind: 'picture',
          picker: picture,
          label: text('image'),
          ask: t('tools.video.chooseImage'),
          hint: t('tools.video.imageHint'),
          change: t('tools.video.changeImage'),
          Icon: Image,
        },
        {
          kind: 'sound',
          picker: sound.picker,
          ...soundText,
          isGiven: sound.tab === 'tts',
          // The tabs replace the plain sound input. The speech error stands below both of them, so
          // a failure that arrives after a switch to the file tab is still seen.
          field: ({ isAskedInMiddle }) => (
            <div className="tool-input">
              <span className="tl-field__label">{text('audio')}</span>
              <Tabs
                label={text('audio')}
                value={sound.tab}
                onChange={sound.open}
                tabs={[
                  { value: 'file', label: text('audioFromFile'), disabled: run.isBusy },
                  { value: 'tts', label: text('audioFromText'), disabled: run.isBusy },
                ]}
              />
              {sound.tab === 'tts' ? (
                <SpeechField speaker={sound.speaker} disabled={run.isBusy} />
              ) : (
                <ToolInput
                  {...soundText}
                  label=""
                  kind="sound"
                  picker={sound.picker}
                  facts={
                    audio?.facts && t('tools.video.duration', { duration: `${audio.facts.toFixed(1)}s` })
                  }
                  disabled={run.isBusy}
                  isAskedInMiddle={isAskedInMiddle}
                />
              )}
              <FieldError>{sound.speaker.error}</FieldError>
            </div>
          ),
        },
      ]}
      form={({ isMain }) => (
        <>
          <div className="lip-sync-size">
            {sizeField('width')}
            {sizeField('height')}
          </div>
          <p className="lip-sync-length">
            <span className="tl-field__label">{text('length')}</span> {text('lengthOfAudio')}
          </p>
          <ModelLine {...model} />
          <StartButton
            run={run}
            isMain={isMain}
            isReady={
              !!picture.file && !!audio && !sound.picker.isReading && !sound.picker.error && model.isAvailable
            }
            sendingText={text('uploading')}
            submittedText="tools.lipSync.submitted"
            doneText={text('completed')}
            onStart={() => void run.send(order)}
          />
        </>
      )}
    />
  );
}

/**
 * Gives whole pixels, or undefined when there is no usable size. '512.6' becomes 513; '' and '0.4'
 * both round to 0 and '-5' stays negative, so these give undefined, as does text that is not a
 * number.
 */
function pixels(typed: string): number | undefined {
  const number = Math.round(Number(typed));
  return number > 0 ? number : undefined;
}
