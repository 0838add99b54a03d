/*
 * Lets the user choose a source film and a model for upscaling and start the work. The node's data
 * decides what is drawn: a player when there is a source, otherwise a button that opens the asset
 * picker. Picking writes the new source back to the node, and the next render shows it. A missing
 * input or an error about the duration holds the action back.
 */
import { Film } from 'lucide-react';
import type { CSSProperties } from 'react';
import { missingInput } from '../../../common/canvas';
import { SEEDVR2_MODEL_ID } from '../../../common/settings';
import { formatMinutesSeconds } from '../../../common/text';
import { useTranslation } from '../../language';
import { Button, Notice, UnifiedVideoPlayer } from '../../widgets';
import { ModelSetting, Settings, StorageNote, useAssetPicker } from '../fields';
import { GenerationPanel } from '../frame/GenerationPanel';
import type { NodePanelProps } from '../panelTypes';
import './VideoUpscalePanel.css';

/** Makes a short film sharper. A film that is connected to the node goes before a picked one. */
export function VideoUpscalePanel(props: NodePanelProps<'aiVideoUpscale'>) {
  const { data, onUpdate } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiVideoUpscale.${key}`);
  const { sourceDurationSec: seconds, durationError, status } = data;
  // An address of nothing but spaces counts as no film, so the button to choose one appears.
  const film = data.sourceVideoUrl?.trim();
  // When something is missing, this is also the end of a translation key under "canvas", used for
  // the hint. An error about the duration takes precedence there.
  const missing = missingInput('aiVideoUpscale', data);
  const isRetry = status === 'error';
  // The state of the last run belongs to the old film, so status and message are reset in the same
  // patch. Without that, a new film after a failure would still be offered as a retry.
  const { openAssetPicker, assetPicker } = useAssetPicker('video', (url, { name }) =>
    onUpdate({ sourceVideoUrl: url, sourceVideoPath: name, status: 'idle', errorMessage: null }),
  );

  // A length that is absent or zero shows as a dash. While the node is generating, the button that
  // changes the film is disabled, so the source is not swapped from here during a run.
  return (
    <GenerationPanel
      node={props}
      label={text('title')}
      placeholder={text('titlePlaceholder')}
      action={{
        label: text(isRetry ? 'retry' : 'upscale'),
        busyLabel: text('generating'),
        isReady: !missing && !durationError,
        hint: durationError ?? (missing && t(`canvas.${missing}`)),
        isRetry,
      }}
    >
      <StorageNote />
      <section style={{ '--film-room': '40vh' } as CSSProperties}>
        {film ? (
          <UnifiedVideoPlayer key={film} src={film} ariaLabel={text('source')} muted controls="below" />
        ) : (
          <button type="button" className="tl-hollow upscale-panel__choose" onClick={openAssetPicker}>
            <Film size={28} />
            {text('selectVideo')}
          </button>
        )}
        <p className="upscale-panel__length">
          <span className="tl-figures">
            {text('duration')}: {seconds ? formatMinutesSeconds(seconds) : '—'}
          </span>
          <small>{text('durationLimit')}</small>
          {film && (
            <Button disabled={status === 'generating'} onClick={openAssetPicker}>
              {text('changeVideo')}
            </Button>
          )}
        </p>
        {durationError && <Notice tone="danger">{durationError}</Notice>}
        {assetPicker}
      </section>
      <Settings>
        <ModelSetting
          type="video"
          only={SEEDVR2_MODEL_ID}
          model={data.model}
          onUpdate={onUpdate}
          label={text('model')}
        />
      </Settings>
    </GenerationPanel>
  );
}
