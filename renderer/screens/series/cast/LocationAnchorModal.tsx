/*
 * Shows the picture of a place in one light next to the prompt for it, and lets the user change
 * that prompt and order a picture. The dialog holds neither the prompt nor the order: both come
 * from its parent, and each change goes back through a callback. Its only state is the status it
 * was opened with, against which it decides when to close by itself.
 */
import { useEffect, useState } from 'react';
import { timeOfPlace } from '../../../../common/series';
import { useTranslation } from '../../../language';
import type { LightOfPlace } from '../../../stores';
import { Button, Dialog, Field, FieldGroup, TextArea } from '../../../widgets';
import { AnchorSheet } from './AnchorSheet';
import './editor.css';

interface LocationAnchorModalProps {
  light: LightOfPlace;
  prompt: string;
  isGenerating: boolean;
  /**
   * Shown in the footer as an alert, beside the buttons, so that the user can change the prompt
   * and order again.
   */
  refusal?: string;
  /** Absent while nothing can be ordered. */
  onGenerate?: () => void;
  onPromptChange: (prompt: string) => void;
  onClose: () => void;
}

/**
 * What the picture of a place is made from. There is nothing to save: what is typed stays with the window. Once a
 * picture is begun or there, by whomever, the dialog makes way for the card that shows it; a failure is told here.
 */
export function LocationAnchorModal(props: LocationAnchorModalProps) {
  const { light, prompt, isGenerating, refusal, onGenerate, onPromptChange, onClose } = props;
  const [location, variant] = light;
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.locations.${key}`);
  const { anchorStatus } = variant;
  // The initial value is kept for the life of the dialog, as no setter is taken. It is the mark
  // against which later states are compared.
  const [openedAt] = useState(anchorStatus);
  useEffect(() => {
    // Opened at 'failed', the dialog stays until a new order turns the status to 'generating',
    // then closes. Opened at 'generating', it closes when the picture is ready but stays on
    // 'failed', so the refusal can be read. Without the comparison with openedAt, a place that
    // already has a picture could not be opened at all.
    if (anchorStatus !== openedAt && anchorStatus !== 'failed') onClose();
  }, [anchorStatus, openedAt, onClose]);
  return (
    <Dialog
      title={text('editAnchor')}
      width={1040}
      onClose={onClose}
      footer={
        <>
          {refusal && (
            <span className="character-editor__failure" role="alert">
              {refusal}
            </span>
          )}
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" disabled={!onGenerate} onClick={onGenerate}>
            {isGenerating ? t('shortDrama.characters.generatingAnchor') : text('generateAnchor')}
          </Button>
        </>
      }
    >
      <div className="character-editor">
        <AnchorSheet
          url={variant.anchorImageUrl}
          name={location.name}
          status={anchorStatus}
          isMaking={isGenerating}
          isPlain
        />
        <div className="character-editor__form">
          <div className="character-editor__place">
            <FieldGroup label={text('profileName')}>
              <p>{location.name}</p>
            </FieldGroup>
            <FieldGroup label={text('timeVariant')}>
              <p>{timeOfPlace(variant, t)}</p>
            </FieldGroup>
          </div>
          <Field label={t('canvas.aiImage.prompt')}>
            <TextArea
              rows={8}
              placeholder={text('anchorPromptPlaceholder')}
              value={prompt}
              onChange={({ target }) => onPromptChange(target.value)}
            />
          </Field>
        </div>
      </div>
    </Dialog>
  );
}
