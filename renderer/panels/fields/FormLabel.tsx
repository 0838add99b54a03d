import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { Badge } from '../../widgets';
import type { SaveSign } from './usePrompt';
import './fields.css';

interface FormLabelProps {
  children: ReactNode;
  isRequired?: boolean;
  /** How far the text under it has come. */
  sign?: SaveSign;
  /** At the end of the line: a link, a button. */
  aside?: ReactNode;
}

/** The line over a part of a form. */
export function FormLabel({ children, isRequired, sign = 'idle', aside }: FormLabelProps) {
  const { t } = useTranslation();
  return (
    <div className="form-label">
      {isRequired && <Badge>{t('common.required')}</Badge>}
      <span>{children}</span>
      <span className="form-label__sign" role="status" data-failed={sign === 'error' || undefined}>
        {sign === 'saving' && t('common.saving')}
        {sign === 'saved' && (
          <>
            <Check size={12} aria-hidden /> {t('common.saved')}
          </>
        )}
        {sign === 'error' && t('common.saveFailed')}
      </span>
      {aside}
    </div>
  );
}
