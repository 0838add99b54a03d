/*
 * Decides how the answer of a tool is drawn, by trying one reading after another; the first that
 * fits wins. Tools with a card of their own come first, then failures, then structured data, then
 * plain text, and last files and media found by their addresses. The order carries meaning, since
 * a failed call is often also valid data. The outer component adds a line when the same result
 * came several times.
 */
import { X } from 'lucide-react';
import type { MessagePart } from '../../../../common/chat';
import { textOf } from '../../../../common/json';
import { useTranslation } from '../../../language';
import { useProjectStore } from '../../../stores';
import { explainEnd } from '../MessageEndCard';
import { detectResultKind, splitAddresses, toResultUrl, writtenFileOf } from '../read/resultKinds';
import { findStructuredData } from '../read/structuredData';
import { toolTitle } from '../read/toolKinds';
import { failureText, hasFailed, recordOf, spellOutArgs } from '../read/toolRecords';
import { StructuredResultCard } from '../StructuredResultCard';
import { ToolLine } from '../ToolLine';
import { ImageGenCard } from './ImageGenCard';
import { AudioResult, FileResult, ImageResults, VideoResult } from './MediaResults';
import { PexelsToolResult } from './PexelsToolResult';
import { TextResult } from './TextResult';

interface ResultViewProps {
  part: MessagePart;
  /** What was asked for it. */
  call?: MessagePart;
  /** How often the same came. */
  count?: number;
}

/** What a tool has brought, as what it is: pictures, a film, a sound, a document, data or words. */
export function ResultView({ part, call, count = 1 }: ResultViewProps) {
  const { t } = useTranslation();
  const { content } = part;
  // The first line of the answer, at most 60 characters, names the repeated result. Splitting a
  // string with a separator gives at least one piece, even for an empty text, hence the assertion.
  const name = content.trim().split('\n', 1)[0]!.slice(0, 60).trim();
  return (
    <>
      <Result part={part} call={call} />
      {count > 1 && (
        <p className="repeated-result tl-one-line">
          {name} — {t('chat.activity.repeated', { count })}
        </p>
      )}
    </>
  );
}

function Result({ part, call }: ResultViewProps) {
  const projectId = useProjectStore((state) => state.activeProject?.id ?? '');
  const { toolName = '', content } = part;
  // The reading is remembered for each part object, so the failure check further down does not
  // parse the content again.
  const record = recordOf(part);
  // This stands before the failure check because the card has its own notices for failed and
  // unreadable answers.
  if (toolName === 'generate_image') return <ImageGenCard result={record} projectId={projectId} />;
  // An answer that gave no record goes on to the general readings below, where its text can still
  // be shown.
  if (/^pexels_select_/.test(toolName) && Object.keys(record).length > 0) {
    // The answer's own query comes first; the arguments of the call are asked only if it names
    // none.
    const query = textOf(record.query) ?? (call && textOf(recordOf(call).query));
    return <PexelsToolResult toolName={toolName} result={record} query={query} />;
  }
  // Data would show as data, also when it only says what went wrong.
  if (Object.keys(record).length > 0 && hasFailed(part)) {
    const label = `${toolTitle(toolName || 'tool')} · ${explainEnd(failureText(part))}`;
    return (
      <ToolLine icon={<X size={14} className="call-sign--error" />} label={label}>
        {() => <pre>{spellOutArgs(content)}</pre>}
      </ToolLine>
    );
  }
  // For a written file the path is judged and not the content. "notes/a.md" is read as
  // "./notes/a.md", while a path that begins with a scheme, a slash or a dot stays as it is.
  const file = writtenFileOf(part);
  // A path of the project stands there without its place.
  const { kind, text } = detectResultKind(file ? file.path.replace(/^(?![a-z]+:|[./])/i, './') : content);
  // With a written file the text is only its path, so there is no data to look for.
  if (!file) {
    const data = findStructuredData(text);
    if (data) return <StructuredResultCard data={data} />;
  }
  // The content goes on untouched, as the text view does its own unwrapping.
  if (kind === 'text') return <TextResult content={content} toolName={toolName} />;
  const addresses = splitAddresses(text);
  // An address that cannot be turned into a URL adds nothing to the list, which makes it shorter
  // than the list of addresses.
  const urls = addresses.flatMap((address) => toResultUrl(projectId, address) ?? []);
  // One address that cannot be shown is enough: of 3 addresses with 2 URLs none is drawn as media,
  // and the file card takes the whole text.
  if (kind === 'file' || urls.length < addresses.length) {
    return <FileResult text={file?.path ?? text} size={file?.size} />;
  }
  if (kind === 'image') return <ImageResults urls={urls} />;
  // Film and sound are what is left here. The key by address gives each player its own failure
  // state.
  return urls.map((url) =>
    kind === 'video' ? <VideoResult key={url} url={url} /> : <AudioResult key={url} url={url} />,
  );
}
