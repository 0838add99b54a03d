import { type AnyNode, type Comment, type Program, parse } from 'acorn';
import type { PageElement, TextEdits } from '../../../platform/compositor';

/** How a caption comes and how it goes. */
export interface EffectCode {
  entrance: string;
  exit: string;
}

interface PageScript {
  /** Offsets in the page. */
  start: number;
  end: number;
  code: string;
  comments: Comment[];
  /** Every statement and declaration, outer ones before inner ones. */
  statements: AnyNode[];
}

/** Begins the code of an effect; the one statement after it belongs to it. */
const MARKER = /^\s*pack:(.+):([^:]+):(entrance|exit)\s*$/;

/**
 * Puts the code of an effect into the script that registers the composition's timeline, in place of what an earlier
 * effect of the caption left. Answers whether there is such a script. Throws when a script cannot be read.
 */
export function replaceEffectCode(
  edits: TextEdits,
  page: { html: string; elements: PageElement[] },
  caption: { captionId: string; slug: string },
  code: EffectCode,
): boolean {
  const scripts = readScripts(page.html, page.elements);
  for (const script of scripts) {
    for (const span of findEffectCode(script, caption.captionId)) edits.replace(span, '');
  }
  const blocks = (['entrance', 'exit'] as const).flatMap((part) => {
    const statement = code[part].trim();
    return statement
      ? [{ marker: `/* pack:${caption.captionId}:${caption.slug}:${part} */`, statement }]
      : [];
  });
  if (blocks.length === 0) return true;

  const place = findRegistration(scripts) ?? findEndOfScript(scripts);
  if (!place) return false;
  const texts = blocks.map(
    ({ marker, statement }) => `${marker}\n${asStatement(statement, place.timeline)}\n`,
  );
  edits.insert(place.at, (place.isLineStart ? '' : '\n') + texts.join(''));
  return true;
}

function readScripts(html: string, elements: PageElement[]): PageScript[] {
  const inline = elements.filter(
    ({ tag, attributes: { src, type = '' }, content }) =>
      tag === 'script' && !src && content && /^(|module|text\/javascript)$/.test(type),
  );
  return inline.flatMap(({ attributes: { type }, content }) => {
    const { start, end } = content!;
    const code = html.slice(start, end);
    if (!/\bgsap\b|__timelines|pack:/.test(code)) return [];
    const comments: Comment[] = [];
    const program = readCode(code, 'A script of the composition', type === 'module', comments);
    return [{ start, end, code, comments, statements: statementsOf(program) }];
  });
}

function readCode(code: string, what: string, isModule = false, onComment?: Comment[]): Program {
  try {
    return parse(code, { ecmaVersion: 'latest', sourceType: isModule ? 'module' : 'script', onComment });
  } catch (error) {
    throw new Error(`${what} cannot be read: ${(error as Error).message}`);
  }
}

function statementsOf(program: Program): AnyNode[] {
  const found: AnyNode[] = [];
  const visit = (value: unknown): void => {
    if (Array.isArray(value)) value.forEach(visit);
    const node = value as AnyNode | null;
    if (typeof node !== 'object' || typeof node?.type !== 'string') return;
    if (/(Statement|Declaration)$/.test(node.type)) found.push(node);
    Object.values(node).forEach(visit);
  };
  visit(program.body);
  return found;
}

/** What earlier effects of a caption wrote: their comments, the statement after each, and the line breaks behind. */
function findEffectCode({ start, code, comments, statements }: PageScript, captionId: string) {
  return comments
    .filter(({ type, value }) => type === 'Block' && MARKER.exec(value)?.[1] === captionId)
    .map((comment) => {
      const next = statements
        .filter((node) => node.start >= comment.end)
        .reduce<AnyNode | undefined>(
          (first, node) => (first && first.start <= node.start ? first : node),
          undefined,
        );
      const isOwn = next && /^\s*$/.test(code.slice(comment.end, next.start));
      const end = isOwn ? next.end : comment.end;
      const [lineBreak = ''] = /^[^\S\n]*\n/.exec(code.slice(end)) ?? [];
      return { start: start + comment.start, end: start + end + lineBreak.length };
    });
}

interface CodePlace {
  /** An offset in the page. */
  at: number;
  isLineStart: boolean;
  /** What the film calls its timeline. */
  timeline: string;
}

/** Right before the line on which the film registers its timeline. */
function findRegistration(scripts: PageScript[]): CodePlace | undefined {
  for (const { start, code, statements } of scripts) {
    for (const node of statements) {
      const timeline =
        node.type === 'ExpressionStatement' ? registeredTimeline(node.expression, code) : undefined;
      if (!timeline) continue;
      const lineStart = code.lastIndexOf('\n', node.start - 1) + 1;
      const isLineStart = lineStart > 0 && /^\s*$/.test(code.slice(lineStart, node.start));
      return { at: start + (isLineStart ? lineStart : node.start), isLineStart, timeline };
    }
  }
  return undefined;
}

/** The variable in `window.__timelines["film"] = tl` or `window.__timelines = { film: tl }`. */
function registeredTimeline(node: AnyNode, code: string): string | undefined {
  if (node.type !== 'AssignmentExpression') return undefined;
  if (!code.slice(node.left.start, node.left.end).includes('__timelines')) return undefined;
  const { right } = node;
  if (right.type === 'Identifier') return right.name;
  if (right.type !== 'ObjectExpression') return undefined;
  const [timeline] = right.properties.flatMap((property) =>
    property.type === 'Property' && property.value.type === 'Identifier' ? [property.value.name] : [],
  );
  return timeline;
}

/** Without a registration the last script that animates has to do. */
function findEndOfScript(scripts: PageScript[]): CodePlace | undefined {
  const script = scripts.findLast(({ code }) => /\bgsap\b/.test(code));
  if (!script) return undefined;
  const at = script.start + script.code.trimEnd().length;
  return { at, isLineStart: false, timeline: 'tl' };
}

/** The code as one statement that ends by itself, so that it can be found and taken out again. */
function asStatement(code: string, timeline: string): string {
  const { body } = readCode(code, 'The code of the effect pack');
  const [only] = body;
  if (body.length === 1 && only?.type === 'ExpressionStatement' && timeline === 'tl') {
    return code.slice(only.start, only.end).replace(/;?$/, ';');
  }
  // "void", because a bracket would go on with a line before it that lacks its semicolon.
  return `void ((tl) => {\n${code}\n})(${timeline});`;
}
