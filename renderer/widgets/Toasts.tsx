import { X } from 'lucide-react';
import { t } from '../language';
import { Button, IconButton } from './Button';
import { ToneIcon } from './ToneIcon';
import { useToastStore } from './useToastStore';
import './Toasts.css';

/** The notices of this window, mounted once above its routes. */
export function Toasts() {
  const { toasts, removeToast } = useToastStore();
  return (
    // A press here is no press beside the dialog that may be open, which would leave it.
    <ul className="tl-toasts" aria-live="polite" onPointerUp={(event) => event.stopPropagation()}>
      {toasts.map(({ id, message, tone, action }) => (
        <li key={id} className="tl-toast">
          <ToneIcon tone={tone} />
          <span className="tl-toast__message">{message}</span>
          {action && (
            <Button
              tone="quiet"
              onClick={() => {
                removeToast(id);
                action.onClick();
              }}
            >
              {action.label}
            </Button>
          )}
          <IconButton label={t('common.close')} onClick={() => removeToast(id)}>
            <X size={16} />
          </IconButton>
        </li>
      ))}
    </ul>
  );
}
