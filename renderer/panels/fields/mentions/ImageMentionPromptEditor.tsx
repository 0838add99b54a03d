/*
 * Connects a React form field to a text editor that is created once and lives through later
 * renders. Typed text leaves through `onChange` and comes back as `value`, which `show` hands to
 * the editor. The text after an "@" becomes `query`, which opens the list and filters the
 * pictures; the chosen entry returns to the editor as a token.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from '../../../language';
import { createMentionEditor, type MentionEditor } from './createMentionEditor';
import { MentionPopover, useMentionChoice } from './MentionPopover';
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

  // The first picture is the background; the others count from 1, so index 2 is reference image 2.
  const thumb = (index: number) =>
    index === 0
      ? t('canvas.aiVideo.imageMode.thumb.backgroundImage')
      : t('canvas.aiVideo.imageMode.thumb.referenceImageN', { n: index });
  const pictures = sourceImageUrls.map((url, index) => ({ url, label: thumb(index) }));
  // After a bare "@" this is empty and matches every picture.
  const wanted = query?.trim().toLowerCase() ?? '';
  // Tokens are made before the filter, from the position among all pictures. A filtered list would
  // otherwise name the wrong ones.
  const options = pictures
    .map(({ url, label }, index) => ({ key: mentionTokenForIndex(index), label, pictureUrl: url }))
    .filter(({ key, label }) => key.includes(wanted) || label.toLowerCase().includes(wanted));

  const box = useRef<HTMLDivElement>(null);
  const editor = useRef<MentionEditor>(undefined);
  const choice = useMentionChoice({
    query,
    options,
    onChoose({ key }) {
      setQuery(undefined);
      editor.current?.insertMention(key);
    },
    onLeave: () => setQuery(undefined),
  });
  const { isOpen, active, steer } = choice;

  // The editor keeps the callbacks of its creation. They read this ref, renewed in each render,
  // and so reach the present props, pictures and list.
  const latest = useRef({ props, steer, pictures });
  latest.current = { props, steer, pictures };

  // Must stay above the other two effects: effects run in order, and those need `editor.current`
  // to be set on the first drawing.
  useLayoutEffect(() => {
    const created = createMentionEditor(box.current!, {
      text: latest.current.props.value,
      pictures: () => latest.current.pictures,
      onChange: (text) => latest.current.props.onChange(text),
      onHashtagClick: (keyword) => latest.current.props.onHashtagClick?.(keyword),
      onQuery: setQuery,
      onKeyDown: ({ key }) => latest.current.steer(key),
    });
    editor.current = created;
    return () => created.destroy();
  }, []);
  // One string to compare by content: a new array with the same addresses and labels doesn't make
  // the editor show its text again.
  const names = pictures.map(({ url, label }) => `${url}\n${label}`).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: other pictures or names look different
  useLayoutEffect(() => editor.current?.show(value), [value, names]);
  // The focus stays in the editor, so the active entry is announced through these attributes.
  // `describe` leaves out the empty ones, which removes them when the list closes.
  useLayoutEffect(() => {
    editor.current?.describe({
      'aria-label': label,
      'aria-controls': isOpen ? listId : '',
      'aria-expanded': String(isOpen),
      'aria-activedescendant': isOpen && options.length > 0 ? `${listId}-option-${active}` : '',
    });
  }, [label, isOpen, listId, active, options.length]);

  return (
    <MentionPopover
      choice={choice}
      id={listId}
      label={t('canvas.aiVideo.imageMode.reference.mentionListLabel')}
      emptyText={t('canvas.aiVideo.imageMode.reference.mentionNoMatch')}
    >
      <div ref={box} className="mention-editor" data-placeholder={value ? undefined : placeholder} />
    </MentionPopover>
  );
}
