import { X } from 'lucide-react';
import { t } from '../language';
import { Button, IconButton } from './Button';
import { useToastStore } from './useToastStore';
import './Toasts.css';

/** The notices of this window, mounted once above its routes. */
export function Toasts() {
  const { toasts, removeToast } = useToastStore();
  return (
    <ul className="tl-toasts" aria-live="polite">
      {toasts.map(({ id, message, action }) => (
        <li key={id} className="tl-toast">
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
            <X size={14} />
          </IconButton>
        </li>
      ))}
    </ul>
  );
}
