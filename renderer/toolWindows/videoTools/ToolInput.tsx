import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { FieldError } from '../../widgets';
import { ToolDrop, ToolSource } from '../frame';
import type { FilePicker } from './usePickedFile';

/** A film, picture or sound that a tool needs: how it is called and asked for. */
export interface ToolInputText {
  /** Above it; empty where something else says it. */
  label: string;
  /** Asks for it. */
  ask: string;
  /** Which files it takes. */
  hint: string;
  /** On the button that gives another one. */
  change: string;
  Icon: LucideIcon;
}

interface ToolInputProps extends ToolInputText {
  picker: FilePicker<unknown>;
  kind: 'film' | 'picture' | 'sound';
  facts?: ReactNode;
  disabled: boolean;
  /** It asks for itself in the middle of the window, and needs no place at the left. */
  isAskedInMiddle: boolean;
}

/** What went in, at the left; while it is missing, a way to give it. */
export function ToolInput(props: ToolInputProps) {
  const { label, ask, hint, change, Icon, picker, kind, facts, disabled, isAskedInMiddle } = props;
  const { t } = useTranslation();
  const { file, isReading, error } = picker;
  if (!file && isAskedInMiddle) return null;
  return (
    <div className="tool-input">
      {label && <span className="tl-field__label">{label}</span>}
      {file ? (
        <ToolSource
          name={file.name}
          facts={isReading ? t('tools.video.loadingPreview') : facts}
          film={kind === 'film' ? file.url : undefined}
          picture={kind === 'picture' ? file.url : undefined}
          icon={<Icon size={20} />}
          changeLabel={change}
          locked={disabled || isReading}
          onChange={() => void picker.pick()}
          onClear={picker.clear}
        />
      ) : (
        <button type="button" className="tool-ask" disabled={disabled} onClick={() => void picker.pick()}>
          <Icon size={20} />
          <span>{ask}</span>
          <small>{hint}</small>
        </button>
      )}
      <FieldError>{error}</FieldError>
    </div>
  );
}

/** The same in the middle of the window, as large as the result will be. */
export function AskForInput({ picker, ask, hint, Icon }: ToolInputText & { picker: FilePicker<unknown> }) {
  return <ToolDrop icon={<Icon size={28} />} title={ask} text={hint} onClick={() => void picker.pick()} />;
}
