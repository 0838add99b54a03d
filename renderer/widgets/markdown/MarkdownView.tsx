import {
  type AnchorHTMLAttributes,
  type ImgHTMLAttributes,
  memo,
  type TableHTMLAttributes,
  useEffect,
  useMemo,
  useReducer,
  useRef,
} from 'react';
import ReactMarkdown, { type Components } from 'react-markdown';
import { toThumbnailUrl } from '../../../common/assets';
import { findTextWebMedia } from '../../../common/webMedia';
import { MARKDOWN_DIALECT } from '../../../platform/markdown';
import { joinClassNames } from '../joinClassNames';
import { useMediaPageUrl } from '../mediaAddress';
import { HeldMedia, heldAddressOf, WebMediaScope } from '../webMedia';
import { cutSections, isSameBlock, LONG_TEXT, SECTION_LENGTH } from './cutSections';
import { closeOpenMarks, type MarkdownBlocks, splitMarkdown } from './markdownBlocks';
import { useTurn } from './useTurn';
import './MarkdownView.css';

type AddressKind = 'link' | 'picture';

export interface MarkdownViewProps {
  content: string;
  /** The text still grows: only its last block is read again for each piece. */
  isAnimating?: boolean;
  /** Where the reader begins: a long text is drawn from there on, bit by bit. */
  readFrom?: 'start' | 'end';
  className?: string;
  /**
   * Says where an address leads; an empty answer takes it away. What it answers is held to the same rules: links go
   * to the web or to a mail, pictures come from https or from a project. The same function each time, please, as for
   * `components`: another one draws every block anew.
   */
  urlTransform?: (address: string, kind: AddressKind) => string;
  /** Elements of your own in place of these. */
  components?: Components;
}

/** Markdown of agents and documents, without raw HTML. */
export const MarkdownView = memo(function MarkdownView({
  content,
  isAnimating = false,
  readFrom = 'start',
  className,
  urlTransform,
  components,
}: MarkdownViewProps) {
  const blocks = useBlocks(useSteps(content, isAnimating), isAnimating);
  const shown = isAnimating ? blocks.with(-1, closeOpenMarks(blocks.at(-1)!)) : blocks;
  const chapters = intoChapters(shown);
  return (
    <WebMediaScope find={() => findTextWebMedia(content)}>
      <div className={joinClassNames('tl-markdown', className)}>
        {chapters.map((chapter, at) => (
          <MarkdownChapter
            key={chapter.from}
            {...chapter}
            distance={readFrom === 'start' ? at : chapters.length - 1 - at}
            urlTransform={urlTransform}
            components={components}
          />
        ))}
      </div>
    </WebMediaScope>
  );
});

interface Chapter {
  blocks: readonly string[];
  /** The number of its first block. */
  from: number;
  /** What is long lies in boxes, of which the browser lays out those in sight. */
  isBox: boolean;
  /** It begins in the middle of a block that was too long for one. */
  goesOn: boolean;
}

function intoChapters(blocks: readonly string[]): Chapter[] {
  const chapters: (Chapter & { blocks: string[] })[] = [];
  let [whole, length] = [0, 0];
  for (const [from, block] of blocks.entries()) {
    const goesOn = isSameBlock(blocks[from - 1], block);
    if (from === 0 || goesOn || length >= SECTION_LENGTH) {
      chapters.push({ blocks: [], from, isBox: goesOn || whole >= LONG_TEXT, goesOn });
      length = 0;
    }
    chapters.at(-1)!.blocks.push(block);
    length += block.length;
    whole += block.length;
  }
  return chapters;
}

type ChapterProps = Chapter & Omit<SectionProps, 'content'> & { distance: number };

/** One whose words stay the same is not even looked at when the text grows. */
const MarkdownChapter = memo(
  function MarkdownChapter({ blocks, from: _from, isBox, goesOn, distance, ...look }: ChapterProps) {
    const sections = blocks.map((block, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
      <MarkdownSection key={at} distance={distance} content={block} {...look} />
    ));
    if (!isBox) return sections;
    return (
      <div
        className={joinClassNames(
          'tl-markdown__chapter',
          goesOn && 'tl-markdown__chapter--goes-on',
          goesOn && /^[`~]{3}/.test(blocks[0]!) && 'tl-markdown__chapter--code',
        )}
      >
        {sections}
      </div>
    );
  },
  (before, now) =>
    before.blocks.length === now.blocks.length &&
    before.blocks.every((block, at) => block === now.blocks[at]) &&
    before.urlTransform === now.urlTransform &&
    before.components === now.components,
);

/** So many new letters are drawn for one frame: more would hold up the window. */
const STEP = 800;

/** As much of a growing text as can be drawn in time. A model that writes faster is caught up with, frame by frame. */
function useSteps(content: string, isAnimating: boolean): string {
  const shown = useRef(content.length);
  const [, drawNext] = useReducer((count: number) => count + 1, 0);
  const isBehind = isAnimating && content.length > shown.current + STEP;
  if (!isBehind) shown.current = content.length;
  useEffect(() => {
    if (!isBehind) return;
    const frame = requestAnimationFrame(() => {
      shown.current += STEP;
      drawNext();
    });
    return () => cancelAnimationFrame(frame);
  });
  return isBehind ? content.slice(0, shown.current) : content;
}

/** One that has grown here keeps its blocks when it is finished, so that nothing on the page is replaced. */
function useBlocks(content: string, isAnimating: boolean): readonly string[] {
  const known = useRef<MarkdownBlocks & { text: string }>(undefined);
  const sections = useMemo(() => (isAnimating ? [] : cutSections(content)), [content, isAnimating]);
  if (!isAnimating && !known.current) return sections;
  if (known.current?.text !== content)
    known.current = { ...splitMarkdown(content, known.current), text: content };
  const { blocks, hasReferences } = known.current;
  return hasReferences && !isAnimating ? sections : blocks;
}

type SectionProps = Pick<MarkdownViewProps, 'content' | 'urlTransform' | 'components'>;

/** `distance` counts the chapters between this one and the reader. */
function MarkdownSection({ distance, ...section }: SectionProps & { distance: number }) {
  const isDue = useTurn(distance === 0 || section.content.length < SECTION_LENGTH, distance);
  return isDue && <MarkdownBlock {...section} />;
}

const MarkdownBlock = memo(function MarkdownBlock({ content, urlTransform, components }: SectionProps) {
  return (
    <ReactMarkdown
      remarkPlugins={MARKDOWN_DIALECT}
      urlTransform={(url, key) => toSafeAddress(url, key === 'src' ? 'picture' : 'link', urlTransform)}
      components={components ? { ...ELEMENTS, ...components } : ELEMENTS}
    >
      {content}
    </ReactMarkdown>
  );
});

const SAFE_ADDRESSES: Record<AddressKind, RegExp> = {
  link: /^(https?:\/\/|mailto:)/i,
  picture: /^(https:\/\/|asset:\/\/|projectfile:\/\/|\/~(asset|projectfile)\/)/i,
};

function toSafeAddress(
  url: string,
  kind: AddressKind,
  transform: MarkdownViewProps['urlTransform'] = (address) => address,
): string {
  const address = transform(url, kind);
  return SAFE_ADDRESSES[kind].test(address) ? address : '';
}

const ELEMENTS: Components = { a: OutsideLink, img: Picture, table: WideTable };

/** The shell opens it in the system's browser. */
function OutsideLink({ href, title, children }: AnchorHTMLAttributes<HTMLAnchorElement>) {
  if (!href) return <span>{children}</span>;
  return (
    <a href={href} title={title ?? href} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}

/** As wide as a column of text at most. */
const PICTURE_WIDTH = 640;

function Picture({ src, alt = '', title }: ImgHTMLAttributes<HTMLImageElement>) {
  const address = useMediaPageUrl(src);
  if (!address) return <span>{alt}</span>;
  if (heldAddressOf(address)) return <HeldMedia address={address} caption={alt} />;
  const width = PICTURE_WIDTH * (globalThis.devicePixelRatio || 1);
  return <img src={toThumbnailUrl(address, width)} alt={alt} title={title} loading="lazy" decoding="async" />;
}

function WideTable({ children }: TableHTMLAttributes<HTMLTableElement>) {
  return (
    <div className="tl-markdown__table">
      <table>{children}</table>
    </div>
  );
}
