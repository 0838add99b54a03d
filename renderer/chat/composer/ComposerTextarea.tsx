import { Paperclip, Square } from 'lucide-react';
import {
  type AriaAttributes,
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import type { SkillDoc } from '../../../common/skills';
import { useTranslation } from '../../language';
import { type ChatAttachment, splitMentionSegments } from '../../stores';
import { Button, joinClassNames, Tooltip, TypewriterPlaceholder } from '../../widgets';
import { AttachmentCards } from '../attachments/AttachmentCards';
import { AttachmentPicker } from '../attachments/AttachmentPicker';
import { clipboardFiles } from '../attachments/attachments';
import { SkillPill } from '../list/SkillPill';
import './Composer.css';

export interface ComposerTextareaProps {
  ref?: Ref<HTMLTextAreaElement>;
  value: string;
  onChange: (text: string) => void;
  onSend: () => void;
  /** Then the box neither takes a text nor sends one. */
  disabled?: boolean;
  /** While an answer comes nothing is sent, and the way to stop it takes the place of the way to send. */
  isStreaming?: boolean;
  onStop?: () => void;
  placeholder?: string;

  /** The project whose files may be attached; without it, or without `onAttachmentAdd`, none may. */
  activeProjectId?: string | null;
  attachments?: readonly ChatAttachment[];
  onAttachmentAdd?: (attachment: ChatAttachment) => void;
  onAttachmentRemove?: (id: string) => void;
  /** Called for each picture that is pasted, or dropped on the text. */
  onPasteImage?: (file: File) => void;
  /** Called with the names of pasted or dropped files that are no pictures. */
  onRefuseFiles?: (names: string[]) => void;

  activeSkills?: readonly SkillDoc[];
  onSkillAdd?: () => void;
  onSkillRemove?: (id: string) => void;

  /** Sees each key first; one it has prevented is not the box's any more. */
  onInputKeyDown?: (event: KeyboardEvent<HTMLTextAreaElement>) => void;
  onCursorChange?: (caret: number) => void;
  /** What the keys steer meanwhile. */
  popup?: Pick<AriaAttributes, 'aria-controls' | 'aria-activedescendant' | 'aria-autocomplete'>;
  highlightMentions?: boolean;
  /** An example that is typed over and over while the box is empty. */
  typewriterText?: string;
  typewriterEnabled?: boolean;
  shellClassName?: string;
  /** Lies over the box. */
  overlay?: ReactNode;
  /** Stands beside the way to send. */
  trailingInline?: ReactNode;
}

/** In a text as long as a script each key would cost twice as much. */
const TINTED_LENGTH = 8000;

/** Where the user writes to an agent. Enter makes a new line; with Command or Control it sends. */
export function ComposerTextarea(props: ComposerTextareaProps) {
  const { t } = useTranslation();
  const {
    value,
    onChange,
    onSend,
    disabled = false,
    isStreaming,
    attachments = [],
    activeSkills = [],
  } = props;
  const { activeProjectId, onAttachmentAdd, onAttachmentRemove, onSkillAdd, onSkillRemove } = props;
  const [isPicking, setPicking] = useState(false);
  const [scrollTop, setScrollTop] = useState(0);
  const box = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(props.ref, () => box.current!);

  // While a reply comes the next thought can be written; what goes with it is chosen when it can be sent.
  const isLocked = disabled || isStreaming === true;
  const canSend = !isLocked && (value.trim() !== '' || attachments.length > 0);
  const hasTypewriter = props.typewriterEnabled === true && value === '';

  function handleKey(event: KeyboardEvent<HTMLTextAreaElement>): void {
    // Enter and the arrows choose among the words of an input method.
    if (event.nativeEvent.isComposing) return;
    props.onInputKeyDown?.(event);
    if (event.defaultPrevented || event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
    event.preventDefault();
    if (canSend) onSend();
  }

  function handlePaste(event: ClipboardEvent): void {
    if (!props.onPasteImage) return;
    const files = clipboardFiles(event.clipboardData.items, event.clipboardData.getData('text/plain'));
    if (files.length === 0) return;
    event.preventDefault();
    takeFiles(files);
  }

  function handleDrop(event: DragEvent): void {
    if (!props.onPasteImage || !event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    if (event.type === 'drop') takeFiles([...event.dataTransfer.files]);
  }

  function takeFiles(files: File[]): void {
    if (isLocked) return;
    const [pictures, others] = [true, false].map((wanted) =>
      files.filter(({ type }) => type.startsWith('image/') === wanted),
    ) as [File[], File[]];
    for (const file of pictures) props.onPasteImage?.(file);
    if (others.length > 0) props.onRefuseFiles?.(others.map(({ name }) => name));
  }

  const reportCaret = () => props.onCursorChange?.(box.current?.selectionStart ?? 0);

  return (
    <div className={joinClassNames('composer', props.shellClassName)}>
      {props.overlay}
      <AttachmentCards
        label={t('chat.attachment.selectedLabel')}
        attachments={attachments}
        projectId={activeProjectId}
        onRemove={({ id }) => onAttachmentRemove?.(id)}
      />
      <div className="composer__field">
        {props.highlightMentions && value.length < TINTED_LENGTH && value.includes('@') && (
          <div className="composer__mentions" aria-hidden>
            <div style={{ transform: `translateY(${-scrollTop}px)` }}>
              {splitMentionSegments(value).map((segment, index) =>
                segment.type === 'mention' ? (
                  // biome-ignore lint/suspicious/noArrayIndexKey: the segments are their places
                  <mark key={index}>{segment.value}</mark>
                ) : (
                  segment.value
                ),
              )}
            </div>
          </div>
        )}
        {hasTypewriter && (
          <div className="composer__typewriter">
            <TypewriterPlaceholder active text={props.typewriterText ?? ''} />
          </div>
        )}
        <textarea
          ref={box}
          className="composer__text"
          rows={1}
          value={value}
          disabled={disabled}
          aria-label={props.placeholder ?? t('chat.askPlaceholder')}
          placeholder={hasTypewriter ? undefined : (props.placeholder ?? t('chat.askPlaceholder'))}
          {...props.popup}
          onChange={({ target }) => {
            onChange(target.value);
            reportCaret();
          }}
          onSelect={reportCaret}
          onKeyDown={handleKey}
          onPaste={handlePaste}
          onDragOver={handleDrop}
          onDrop={handleDrop}
          onScroll={({ currentTarget }) => setScrollTop(currentTarget.scrollTop)}
        />
      </div>
      <div className="composer__controls">
        {onAttachmentAdd && (
          <Tooltip text={t('chat.attachment.addFromLibraryTitle')}>
            <Button
              tone="quiet"
              aria-label={t('chat.attachment.addFromLibrary')}
              disabled={isLocked || !activeProjectId}
              onClick={() => setPicking(true)}
            >
              <Paperclip size={16} />
              {attachments.length > 0
                ? t('chat.attachment.attached', { count: attachments.length })
                : t('chat.attachment.add')}
            </Button>
          </Tooltip>
        )}
        {activeSkills.map((skill) => (
          <SkillPill key={skill.id} skill={skill} onRemove={() => onSkillRemove?.(skill.id)} />
        ))}
        {onSkillAdd && (
          <Button tone="quiet" disabled={isLocked} onClick={onSkillAdd}>
            {t('chat.addSkill')}
          </Button>
        )}
        <span className="composer__gap" />
        {props.trailingInline}
        {isStreaming && props.onStop ? (
          // The second press of a double-click on "send" is none on what has taken its place. Nor does it take the focus
          // from the text: the next space would stop the work.
          <Button
            className="composer__send"
            onMouseDown={(event) => event.detail > 1 && event.preventDefault()}
            onClick={({ detail }) => detail < 2 && props.onStop?.()}
          >
            <Square size={14} />
            {t('guide.stopGeneration')}
          </Button>
        ) : (
          <Button
            tone="primary"
            className="composer__send"
            aria-label={t('chat.sendMessage')}
            disabled={!canSend}
            onClick={onSend}
          >
            {t('chat.send')}
            {/* No part of its name: whoever speaks to the studio says "send". */}
            <kbd data-keys={appBridge.platform === 'darwin' ? '⌘↵' : 'Ctrl ↵'} />
          </Button>
        )}
      </div>
      {isPicking && activeProjectId && (
        <AttachmentPicker
          projectId={activeProjectId}
          attachments={attachments}
          onAdd={(attachment) => onAttachmentAdd?.(attachment)}
          onRemove={(id) => onAttachmentRemove?.(id)}
          onClose={() => setPicking(false)}
        />
      )}
    </div>
  );
}
