/*
 * Shows the controls that start speech recognition. Progress, errors and the file come from the
 * shared store, while the chosen language lives only in this component and is handed to onStart.
 * The start button gives way to the progress while the store says 'transcribing'.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { useTranslation } from '../../language';
import { Button, Field, FieldError, Notice, Select } from '../../widgets';
import { ToolProgress } from '../frame';
import { useAsrToolStore } from './useAsrToolStore';
import { useEngineWarning } from './useEngineWarning';

/**
 * The values also complete the translation keys under 'subtitles.languages', so a new language
 * needs a text there.
 */
const ASR_LANGUAGE_OPTIONS = ['auto', 'zh', 'en'] as const;
type Language = (typeof ASR_LANGUAGE_OPTIONS)[number];

/** The language, the way to start, how far it is, and what keeps it from starting. */
export function RecognitionForm({ onStart }: { onStart: (language: Language) => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // An empty string means that nothing is in the way; any other value is a translation key, and
  // blocks the start.
  const warning = useEngineWarning();
  const [language, setLanguage] = useState<Language>('auto');
  const { audioPath, wave, status, share, error, subtitles, cancelTranscribe } = useAsrToolStore();
  // True only once a wave has been read and has no peaks. While wave is missing the comparison is
  // with undefined, so a file still being read does not count as silent and can already be
  // started.
  const isSilent = wave?.peaks.length === 0;
  return (
    <>
      <Field label={t('subtitles.language')}>
        <Select
          label={t('subtitles.language')}
          value={language}
          options={ASR_LANGUAGE_OPTIONS.map((value) => ({
            value,
            label: t(`subtitles.languages.${value}`),
          }))}
          disabled={status === 'transcribing'}
          onChange={setLanguage}
        />
      </Field>
      {warning && (
        <div className="subtitles-engine">
          <Notice tone="warning">{t(warning)}</Notice>
          <Button onClick={() => navigate('/settings', { state: { section: 'localAsr' } })}>
            {t('tools.window.openSettings')}
          </Button>
        </div>
      )}
      <div className="tool-window__start">
        {status === 'transcribing' ? (
          <ToolProgress label={t('subtitles.recognising')} share={share} onCancel={cancelTranscribe}>
            {t('subtitles.recognising')}
          </ToolProgress>
        ) : (
          <Button
            tone={subtitles.length > 0 ? 'plain' : 'primary'}
            size="main"
            disabled={!audioPath || warning !== '' || isSilent}
            onClick={() => onStart(language)}
          >
            {t(status === 'error' ? 'subtitles.retry' : 'subtitles.start')}
          </Button>
        )}
        <FieldError>{isSilent ? t('subtitles.noSound') : error}</FieldError>
      </div>
    </>
  );
}
