/*
 * Shows the state of a tool's model: a loading text during the check, then its id with a badge, or
 * the reason it is missing with a button to the API section of the settings.
 */
import { useNavigate } from 'react-router';
import { useTranslation } from '../../language';
import { Badge, Button, FieldError } from '../../widgets';
import type { ToolModel } from './useToolModel';

/** The one model that a tool works with, or why it cannot. */
export function ModelLine({ id, isChecking, isAvailable, missing }: ToolModel) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Waits for the check to end, so that the error does not flash up while the answer is still
  // open.
  const isMissing = !isChecking && !isAvailable;
  return (
    <div className="tool-model">
      <span className="tl-field__label">{t('tools.video.model')}</span>
      {isChecking && <span>{t('tools.video.modelLoading')}</span>}
      {isAvailable && (
        <>
          <span>{id}</span>
          <Badge>{t('tools.video.modelAuto')}</Badge>
        </>
      )}
      {isMissing && (
        <>
          <FieldError>{missing}</FieldError>
          <Button onClick={() => navigate('/settings', { state: { section: 'api' } })}>
            {t('tools.window.openSettings')}
          </Button>
        </>
      )}
    </div>
  );
}
