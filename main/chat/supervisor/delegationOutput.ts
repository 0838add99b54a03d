/*
 * Splits an agent's reply into the document and the text for the chat. The reply is first searched
 * for one JSON envelope: as a whole, then in code fences, then among loose objects, and each
 * candidate passes the same validation. When that does not give exactly one envelope, the reply is
 * cut as plain text at a separator line or a summary heading, or judged by its completion notice.
 * The functions keep no state between calls.
 */
import { isPlainObject, tryParseJson } from '../../../common/json';
import { toSubAgentKey } from '../../../common/pipeline';
import { getPlanArtifactSpec } from '../../../common/storyboard';

// A delegated agent answers in free text. Part of it is a document, part of it is for the user's chat.

/** The answer as one JSON object. */
export interface DelegationEnvelope {
  version: 'v2';
  /** The key under which the step is delegated. */
  primitiveId: string;
  /**
   * Has to equal the name in the step's artifact spec: a path such as episodes/ep-001/script.md is
   * refused.
   */
  fileName: string;
  contentType: 'markdown' | 'json';
  artifact: string;
  chatSummary: string;
  meta?: Record<string, unknown>;
}

type EnvelopeError =
  | 'not-an-object'
  | 'invalid-version'
  | 'invalid-primitiveId'
  | 'invalid-fileName'
  | 'invalid-contentType'
  | 'invalid-artifact'
  | 'invalid-chatSummary'
  | 'unknown-primitive'
  | 'primitive-file-mismatch'
  | 'empty'
  | 'multiple-valid-fenced-envelopes'
  | 'multiple-valid-object-envelopes'
  | 'no-valid-envelope';

type EnvelopeResult = { envelope: DelegationEnvelope } | { error: EnvelopeError };

export interface DelegationOutputSplit {
  artifact: string;
  chatSummary: string;
  source: 'envelope' | 'legacy';
}

export function splitDelegationOutput(reply: string): DelegationOutputSplit {
  const result = parseDelegationEnvelope(reply);
  // Any envelope error, two valid envelopes included, leads to the plain split, and the error
  // itself is dropped.
  if ('error' in result) return { ...splitLegacyDelegationOutput(reply), source: 'legacy' };
  const { artifact, chatSummary } = result.envelope;
  return { artifact: artifact.trim(), chatSummary: chatSummary.trim(), source: 'envelope' };
}

/** What of a reply belongs into the chat. */
export function getDelegationDisplayText(reply: string): string {
  const { chatSummary, artifact } = splitDelegationOutput(reply);
  return chatSummary || artifact || reply.trim();
}

/** Finds the one envelope in a reply, bare, fenced or between other text. */
export function parseDelegationEnvelope(reply: string): EnvelopeResult {
  const text = reply.trim();
  if (!text) return { error: 'empty' };
  // Tried first, so that code fences inside the artifact of a valid bare envelope are not
  // searched.
  const whole = text.startsWith('{') ? readEnvelope(text) : undefined;
  if (whole) return { envelope: whole };
  const fenced = [...text.matchAll(/```(?:json)?([\s\S]*?)```/gi)].flatMap(
    ([, body = '']) => readEnvelope(body) ?? [],
  );
  // Invalid candidates are already gone here. With two valid ones nothing tells which counts, so
  // neither is taken.
  if (fenced.length > 1) return { error: 'multiple-valid-fenced-envelopes' };
  if (fenced[0]) return { envelope: fenced[0] };
  const loose = topLevelObjects(text).flatMap((slice) => readEnvelope(slice) ?? []);
  if (loose.length > 1) return { error: 'multiple-valid-object-envelopes' };
  return loose[0] ? { envelope: loose[0] } : { error: 'no-valid-envelope' };
}

function readEnvelope(text: string): DelegationEnvelope | undefined {
  const result = validateDelegationEnvelope(tryParseJson(text.trim()));
  return 'envelope' in result ? result.envelope : undefined;
}

export function validateDelegationEnvelope(value: unknown): EnvelopeResult {
  if (!isPlainObject(value)) return { error: 'not-an-object' };
  const { version, primitiveId, fileName, contentType, artifact, chatSummary, meta } = value;
  if (version !== 'v2') return { error: 'invalid-version' };
  if (!isFilledText(primitiveId)) return { error: 'invalid-primitiveId' };
  if (!isFilledText(fileName)) return { error: 'invalid-fileName' };
  if (contentType !== 'markdown' && contentType !== 'json') return { error: 'invalid-contentType' };
  if (typeof artifact !== 'string') return { error: 'invalid-artifact' };
  if (typeof chatSummary !== 'string') return { error: 'invalid-chatSummary' };
  // A reply may say viral-writer: the lookup and the returned envelope both use the normalised
  // key, viralWriter.
  const key = toSubAgentKey(primitiveId);
  const spec = getPlanArtifactSpec(key);
  if (!spec) return { error: 'unknown-primitive' };
  if (fileName !== spec.fileName) return { error: 'primitive-file-mismatch' };
  const envelope = { version, primitiveId: key, fileName, contentType, artifact, chatSummary } as const;
  // A meta that is no plain object is left out without making the envelope invalid.
  return { envelope: isPlainObject(meta) ? { ...envelope, meta } : envelope };
}

function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/** Every {...} that lies in no other one. Braces within quoted texts do not count. */
function topLevelObjects(text: string): string[] {
  const found: string[] = [];
  let depth = 0;
  let start = 0;
  let isQuoted = false;
  for (let at = 0; at < text.length; at += 1) {
    const sign = text[at];
    if (isQuoted) {
      // Steps over the escaped character, so that an escaped quote does not end the string.
      if (sign === '\\') at += 1;
      else if (sign === '"') isQuoted = false;
    } else if (sign === '"') {
      isQuoted = true;
    } else if (sign === '{') {
      if (depth === 0) start = at;
      depth += 1;
    } else if (sign === '}' && depth > 0) {
      depth -= 1;
      if (depth === 0) found.push(text.slice(start, at + 1));
    }
  }
  return found;
}

/**
 * Without the g flag, exec and test keep no position, so this pattern can be shared between calls.
 */
const SUMMARY_HEADING = /^##[^\S\n]+方案摘要[^\S\n]*$/m;
const FILE_NAME = String.raw`[A-Za-z0-9_./-]+\.(?:md|json)`;
const COMPLETION_NOTICE = new RegExp(
  `(?:报告|脚本|分镜|Canvas|节点图|调研).*已完成|已完成.*保存到|保存到\\s*${FILE_NAME}`,
  'i',
);

/** The older form: the document, a line "---", and the summary, which may also stand under a heading of its own. */
export function splitLegacyDelegationOutput(reply: string): { artifact: string; chatSummary: string } {
  const text = reply
    .trim()
    .replace(/^(?:-{3,}(?:\r?\n)+)+/, '')
    .trim();
  const separators = [...text.matchAll(/\n---\n/g)].map(({ index }) => index);
  if (separators.length > 0) {
    // The document may hold such lines itself. If the first is followed by 正文 and the second by
    // the summary heading, the cut is at the second; if none opens a summary, the first counts.
    // The 5 is the separator's length with both line breaks.
    const at = separators.find((place) => opensSummary(text.slice(place + 5))) ?? (separators[0] as number);
    return { artifact: text.slice(0, at).trim(), chatSummary: text.slice(at + 5).trim() };
  }
  const heading = SUMMARY_HEADING.exec(text);
  if (heading) return splitAtSummaryHeading(text, heading.index, heading[0].length);
  return COMPLETION_NOTICE.test(text)
    ? { artifact: '', chatSummary: text }
    : { artifact: text, chatSummary: '' };
}

function opensSummary(text: string): boolean {
  const line = text.split('\n').find((candidate) => candidate.trim()) ?? '';
  return SUMMARY_HEADING.test(line) || COMPLETION_NOTICE.test(line);
}

function splitAtSummaryHeading(text: string, at: number, headingLength: number) {
  const before = text.slice(0, at).trim();
  const rest = text.slice(at);
  // The index counts from behind the summary heading, so its length is added back below. A ###
  // heading does not match and stays in the summary.
  const next = /^##[^\S\n]+(?!方案摘要[^\S\n]*$)/m.exec(rest.slice(headingLength));
  const end = next ? headingLength + next.index : rest.length;
  const summary = rest.slice(0, end).trim();
  const after = rest.slice(end).trim();
  // A notice such as 脚本已完成。 before the summary is chat, not document, so the document is what
  // follows. A ## heading in that part marks it as document text, and then both parts are joined.
  if (COMPLETION_NOTICE.test(before) && !/^##\s/m.test(before)) {
    return { artifact: after, chatSummary: `${before}\n\n${summary}` };
  }
  return { artifact: [before, after].filter(Boolean).join('\n\n'), chatSummary: summary };
}
