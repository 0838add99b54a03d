import {
  type AnchorHTMLAttributes,
  type ImgHTMLAttributes,
  memo,
  type TableHTMLAttributes,
  useMemo,
  useRef,
} from 'react';
import ReactMarkdown, { type Components } from 'react-markdown';
import { toThumbnailUrl } from '../../../common/assets';
import { joinClassNames } from '../joinClassNames';
import { cutSections, SECTION_LENGTH } from './cutSections';
import { MARKDOWN_DIALECT } from './dialect';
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
  const blocks = useBlocks(content, isAnimating);
  return (
    <div className={joinClassNames('tl-markdown', className)}>
      {blocks.map((block, at) => (
        <MarkdownSection
          // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
          key={at}
          distance={readFrom === 'start' ? at : blocks.length - 1 - at}
          content={isAnimating && at === blocks.length - 1 ? closeOpenMarks(block) : block}
          urlTransform={urlTransform}
          components={components}
        />
      ))}
    </div>
  );
});

/** One that has grown here keeps its blocks when it is finished, so that nothing on the page is replaced. */
function useBlocks(content: string, isAnimating: boolean): readonly string[] {
  const known = useRef<MarkdownBlocks>(undefined);
  const sections = useMemo(() => (isAnimating ? [] : cutSections(content)), [content, isAnimating]);
  if (!isAnimating && !known.current) return sections;
  known.current = splitMarkdown(content, known.current);
  const { blocks, hasReferences } = known.current;
  return hasReferences && !isAnimating ? sections : blocks;
}

type SectionProps = Pick<MarkdownViewProps, 'content' | 'urlTransform' | 'components'>;

/** `distance` counts the sections between this one and the reader. */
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
  if (!src) return <span>{alt}</span>;
  const width = PICTURE_WIDTH * (globalThis.devicePixelRatio || 1);
  return <img src={toThumbnailUrl(src, width)} alt={alt} title={title} loading="lazy" decoding="async" />;
}

function WideTable({ children }: TableHTMLAttributes<HTMLTableElement>) {
  return (
    <div className="tl-markdown__table">
      <table>{children}</table>
    </div>
  );
}
