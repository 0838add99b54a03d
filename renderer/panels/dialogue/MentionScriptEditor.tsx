import { Popover } from 'radix-ui';
import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import type { DialogueCastMember } from '../../../common/canvas';
import { addDialogueCastMember } from '../../../common/generation';
import type { SeriesCharacter } from '../../../common/series';
import { useTranslation } from '../../language';
import { MentionList, type MentionOption } from '../fields';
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
  const looks = useRef<HTMLDivElement>(null);
  const [mention, setMention] = useState<ReturnType<typeof findSpokenMention>>();
  const [position, setPosition] = useState(0);

  const wanted = mention?.query.toLowerCase() ?? '';
  const options: MentionOption[] = characters
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .map(({ id, name, anchorImageUrl }) => ({ key: id, label: name, pictureUrl: anchorImageUrl }));
  const active = Math.max(0, Math.min(position, options.length - 1));

  function look(): void {
    const { value: text, selectionStart } = field.current!;
    const found = findSpokenMention(text, selectionStart);
    if (found?.query !== mention?.query) setPosition(0);
    setMention(found);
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

  /** Keys belong to the list while it shows, and to the input method while it composes. */
  function steer(event: KeyboardEvent): void {
    if (!mention || event.nativeEvent.isComposing) return;
    const { key } = event;
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (key === 'Escape') setMention(undefined);
    else if (options.length === 0) return;
    else if (step) setPosition((active + step + options.length) % options.length);
    else if ((key === 'Enter' || key === 'Tab') && !event.ctrlKey && !event.metaKey) choose(options[active]!);
    else return;
    event.preventDefault();
  }

  return (
    <Popover.Root open={mention !== undefined && !disabled}>
      <Popover.Anchor asChild>
        <div className="script-editor">
          <div ref={looks} className="script-editor__looks" aria-hidden>
            {value.split(SPEAKER_TAG).map((piece, at) =>
              // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
              at % 2 === 1 ? <mark key={at}>{piece}</mark> : piece,
            )}
            {/* A line end at the end of the text has a line of its own. */}
            {'\n'}
          </div>
          <textarea
            ref={field}
            value={value}
            disabled={disabled}
            spellCheck={false}
            placeholder={placeholder}
            role="combobox"
            aria-label={label}
            aria-autocomplete="list"
            aria-expanded={mention !== undefined}
            aria-controls={listId}
            aria-activedescendant={mention && options.length > 0 ? `${listId}-option-${active}` : undefined}
            onChange={({ target }) => {
              onChange(target.value, cast);
              look();
            }}
            // The caret moves by keys and clicks alike.
            onSelect={look}
            onBlur={() => setMention(undefined)}
            onKeyDown={steer}
            onScroll={({ currentTarget: { scrollLeft, scrollTop } }) =>
              looks.current?.scrollTo(scrollLeft, scrollTop)
            }
          />
        </div>
      </Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          className="tl-menu script-editor__list"
          side="top"
          sideOffset={4}
          collisionPadding={8}
          // The user goes on typing in the field.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          <MentionList
            id={listId}
            label={t('canvas.aiMultiDialogue.cast')}
            options={options}
            active={active}
            onActive={setPosition}
            onChoose={choose}
            emptyText={t('canvas.aiMultiDialogue.noReadyCharacters')}
          />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
