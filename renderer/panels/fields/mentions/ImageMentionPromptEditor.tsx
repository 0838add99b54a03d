import { Popover } from 'radix-ui';
import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from '../../../language';
import { createMentionEditor, type MentionEditor } from './createMentionEditor';
import { MentionList, type MentionOption } from './MentionList';
import { mentionTokenForIndex } from './mentionText';
import './mentions.css';

interface ImageMentionPromptEditorProps {
  value: string;
  /** The pictures that can be named, in their order. */
  sourceImageUrls: readonly string[];
  onChange(text: string): void;
  /** Gets the keyword without its "#". */
  onHashtagClick?(keyword: string): void;
  label: string;
  placeholder: string;
  /** Tells the lists of several editors apart. */
  editorId: string;
}

/**
 * A prompt that names pictures. "@" offers them; in the text each is a chip with its picture, and its token in `value`.
 */
export function ImageMentionPromptEditor(props: ImageMentionPromptEditorProps) {
  const { value, sourceImageUrls, label, placeholder, editorId } = props;
  const { t } = useTranslation();
  const listId = `ai-video-prompt-${editorId}-mention-listbox`;
  const [query, setQuery] = useState<string>();
  const [position, setPosition] = useState(0);

  const thumb = (index: number) =>
    index === 0
      ? t('canvas.aiVideo.imageMode.thumb.backgroundImage')
      : t('canvas.aiVideo.imageMode.thumb.referenceImageN', { n: index });
  const pictures = sourceImageUrls.map((url, index) => ({ url, label: thumb(index) }));
  const wanted = query?.trim().toLowerCase() ?? '';
  const options = pictures
    .map(({ url, label }, index) => ({ key: mentionTokenForIndex(index), label, pictureUrl: url }))
    .filter(({ key, label }) => key.includes(wanted) || label.toLowerCase().includes(wanted));
  const active = Math.max(0, Math.min(position, options.length - 1));
  const isOpen = query !== undefined;

  const box = useRef<HTMLDivElement>(null);
  const editor = useRef<MentionEditor>(undefined);
  const choose = ({ key }: MentionOption) => {
    setQuery(undefined);
    editor.current?.insertMention(key);
  };

  /** Keys that belong to the list while it shows. */
  function steer({ key }: KeyboardEvent): boolean {
    if (!isOpen) return false;
    if (key === 'Escape') setQuery(undefined);
    else if (options.length === 0) return false;
    else if (key === 'ArrowDown') setPosition((active + 1) % options.length);
    else if (key === 'ArrowUp') setPosition((active - 1 + options.length) % options.length);
    else if (key === 'Enter' || key === 'Tab') choose(options[active]!);
    else return false;
    return true;
  }
  const latest = useRef({ props, steer, pictures });
  latest.current = { props, steer, pictures };

  useLayoutEffect(() => {
    const created = createMentionEditor(box.current!, {
      text: latest.current.props.value,
      pictures: () => latest.current.pictures,
      onChange: (text) => latest.current.props.onChange(text),
      onHashtagClick: (keyword) => latest.current.props.onHashtagClick?.(keyword),
      onQuery(next) {
        setQuery(next);
        setPosition(0);
      },
      onKeyDown: (event) => latest.current.steer(event),
    });
    editor.current = created;
    return () => created.destroy();
  }, []);
  const names = pictures.map(({ url, label }) => `${url}\n${label}`).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: other pictures or names look different
  useLayoutEffect(() => editor.current?.show(value), [value, names]);
  useLayoutEffect(() => {
    editor.current?.describe({
      'aria-label': label,
      'aria-controls': isOpen ? listId : '',
      'aria-expanded': String(isOpen),
      'aria-activedescendant': isOpen && options.length > 0 ? `${listId}-option-${active}` : '',
    });
  }, [label, isOpen, listId, active, options.length]);

  return (
    <Popover.Root open={isOpen}>
      <Popover.Anchor asChild>
        <div ref={box} className="mention-editor" data-placeholder={value ? undefined : placeholder} />
      </Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          className="tl-menu mention-editor__list"
          side="top"
          sideOffset={4}
          collisionPadding={8}
          // The user goes on typing in the field.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          <MentionList
            id={listId}
            label={t('canvas.aiVideo.imageMode.reference.mentionListLabel')}
            options={options}
            active={active}
            onActive={setPosition}
            onChoose={choose}
            emptyText={t('canvas.aiVideo.imageMode.reference.mentionNoMatch')}
          />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
