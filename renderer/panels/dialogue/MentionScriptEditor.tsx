import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import { addDialogueCastMember, type DialogueCastMember } from '../../../common/generation';
import type { SeriesCharacter } from '../../../common/series';
import { useTranslation } from '../../language';
import { MarkedTextarea, type MentionOption, MentionPopover, useMentionChoice } from '../fields';
import { findSpokenMention } from './spokenMention';
import './MentionScriptEditor.css';

interface MentionScriptEditorProps {
  value: string;
  cast: DialogueCastMember[];
  /** Those who have a voice. */
  characters: readonly SeriesCharacter[];
  disabled: boolean;
  label: string;
  placeholder: string;
  /** The cast grows when somebody is named who is not in it; else it stays the same object. */
  onChange(script: string, cast: DialogueCastMember[]): void;
  /** Somebody could not be added. */
  onRefuse(reason: 'missing_audio' | 'full'): void;
}

/** The number of a speaker, as it stands in front of what is said. */
const SPEAKER_TAG = /(\[s[1-8]\])/;

/** The script of a dialogue. "@" offers the characters, and leaves the tag of the chosen one. */
export function MentionScriptEditor(props: MentionScriptEditorProps) {
  const { value, cast, characters, disabled, label, placeholder, onChange, onRefuse } = props;
  const { t } = useTranslation();
  const listId = useId();
  const field = useRef<HTMLTextAreaElement>(null);
  const [mention, setMention] = useState<ReturnType<typeof findSpokenMention>>();

  const wanted = mention?.query.toLowerCase() ?? '';
  const options: MentionOption[] = characters
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .map(({ id, name, anchorImageUrl }) => ({ key: id, label: name, pictureUrl: anchorImageUrl }));

  function look(): void {
    const { value: text, selectionStart } = field.current!;
    setMention(findSpokenMention(text, selectionStart));
  }

  /** Where the caret goes with the next text: right after the new tag. */
  const nextCaret = useRef<number>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caret belongs to the new text
  useLayoutEffect(() => {
    if (nextCaret.current === undefined) return;
    field.current!.focus();
    field.current!.setSelectionRange(nextCaret.current, nextCaret.current);
    nextCaret.current = undefined;
  }, [value]);

  function choose({ key }: MentionOption): void {
    const character = characters.find(({ id }) => id === key);
    if (!mention || !character) return;
    const { id, name, anchorImageUrl: avatarUrl, referenceAudioUrl } = character;
    const added = addDialogueCastMember(cast, { id, name, avatarUrl, referenceAudioUrl });
    const caret = field.current!.selectionStart;
    setMention(undefined);
    if ('error' in added) onRefuse(added.error);
    else {
      const tag = `[s${added.speakerIndex}]`;
      nextCaret.current = mention.at + tag.length;
      onChange(value.slice(0, mention.at) + tag + value.slice(caret), added.cast);
    }
  }

  const choice = useMentionChoice({
    query: disabled ? undefined : mention?.query,
    options,
    onChoose: choose,
    onLeave: () => setMention(undefined),
  });
  /** While an input method composes, the keys are its own. With Ctrl or Command, Enter starts the work. */
  function steer(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing || event.ctrlKey || event.metaKey) return;
    if (choice.steer(event.key)) event.preventDefault();
  }

  return (
    <MentionPopover
      choice={choice}
      id={listId}
      label={t('canvas.aiMultiDialogue.cast')}
      emptyText={t('canvas.aiMultiDialogue.noReadyCharacters')}
    >
      <MarkedTextarea
        ref={field}
        className="script-editor"
        value={value}
        disabled={disabled}
        spellCheck={false}
        placeholder={placeholder}
        role="combobox"
        aria-label={label}
        aria-autocomplete="list"
        aria-expanded={choice.isOpen}
        aria-controls={listId}
        aria-activedescendant={
          choice.isOpen && options.length > 0 ? `${listId}-option-${choice.active}` : undefined
        }
        onChange={({ target }) => {
          onChange(target.value, cast);
          look();
        }}
        // The caret moves by keys and clicks alike.
        onSelect={look}
        onBlur={() => setMention(undefined)}
        onKeyDown={steer}
      >
        {value.split(SPEAKER_TAG).map((piece, at) =>
          // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
          at % 2 === 1 ? <mark key={at}>{piece}</mark> : piece,
        )}
      </MarkedTextarea>
    </MentionPopover>
  );
}
