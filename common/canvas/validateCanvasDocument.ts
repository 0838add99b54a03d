/*
 * Judges a canvas document by rules for its storyboard shots, the data of its nodes, its edges and
 * the chain from shot to video. Each check returns a list of findings instead of throwing, so one
 * pass reports the faults of all of them together. The root shape is tested first, because the
 * other checks read nodes and edges without asking again. Paths carry node ids or array indexes,
 * so a finding can be traced to its place, and many findings bring a suggestion.
 */
import { isPlainObject } from '../json';
import { validateStoryboardShot } from '../storyboard';
import {
  type CanvasEnvelope,
  type CanvasRuleContext,
  frameOf,
  isBlank,
  isCanvasDocument,
  isNumeric,
  isVideoType,
  normalizeCanvasDocument,
} from './CanvasDocument';
import { checkShotVideoChain } from './shotVideoChain';

/** A finding, worded for the agent that wrote the canvas. */
export interface CanvasValidationIssue {
  /** Such as "nodes[<id>].data.size" or "edges[<index>].source". */
  path: string;
  code: 'schema_mismatch' | 'missing_field' | 'invalid_ref' | 'graph_rule' | 'id_conflict';
  message: string;
  suggestion?: string;
  autoFixable?: boolean;
}

/**
 * From validateCanvasDocument, errors is empty exactly when ok is true, and only a failed verdict
 * has a summary.
 */
export interface CanvasVerdict {
  ok: boolean;
  errors: CanvasValidationIssue[];
  summary?: string;
}

/** Checks a normalised document: normalise with the same context first. */
export function validateCanvasDocument(document: unknown, context: CanvasRuleContext = {}): CanvasVerdict {
  if (!isCanvasDocument(document)) {
    const message = 'canvas.json root must have nodes[] and edges[]';
    return {
      ok: false,
      errors: [{ path: '', code: 'schema_mismatch', message }],
      summary: 'canvas.json 根结构无效',
    };
  }
  const chainFault = checkShotVideoChain(document, context.projectType, context.aspectRatio);
  // The order counts: the summary quotes only the first three findings, so an empty canvas or
  // broken shots are named before faults in data, edges or chain.
  const errors = [
    ...checkNotEmpty(document),
    ...checkStoryboardShots(document),
    ...checkCanvasNodeData(document, context),
    ...checkCanvasEdgeRefs(document),
    ...(chainFault
      ? [
          issue(
            'edges',
            'graph_rule',
            chainFault,
            'fix shot → aiImage → aiVideo chain or portrait dimensions per shot-video-chain rules',
          ),
        ]
      : []),
  ];
  if (errors.length === 0) return { ok: true, errors };
  const summary = errors
    .slice(0, 3)
    .map(({ path, message }) => `${path}: ${message}`)
    .join('; ');
  return { ok: false, errors, summary };
}

/** What is wrong with a canvas, in a few words; nothing when it passes. */
export function getCanvasValidationSummary(
  value: unknown,
  context: CanvasRuleContext = {},
): string | undefined {
  const { projectType, aspectRatio } = context;
  // The normaliser gets only the type and aspect ratio of the project. The check after it gets the
  // whole context, so the allowed voices count there.
  const normalized = normalizeCanvasDocument(value, { projectType, aspectRatio });
  const verdict = validateCanvasDocument(normalized, context);
  return verdict.ok ? undefined : verdict.summary || formatCanvasValidationErrors(verdict.errors);
}

/**
 * One line per finding, at most `limit` of them. Those beyond it are dropped without a note.
 */
export function formatCanvasValidationErrors(issues: CanvasValidationIssue[], limit = 20): string {
  return issues
    .slice(0, limit)
    .map(({ path, message, suggestion }) =>
      suggestion ? `${path}: ${message} — suggestion: ${suggestion}` : `${path}: ${message}`,
    )
    .join('\n');
}

function issue(
  path: string,
  code: CanvasValidationIssue['code'],
  message: string,
  suggestion?: string,
): CanvasValidationIssue {
  // The suggestion key is left out altogether when there is none, rather than being set to
  // undefined.
  return { path, code, message, ...(suggestion !== undefined && { suggestion }) };
}

function checkNotEmpty({ nodes }: CanvasEnvelope): CanvasValidationIssue[] {
  if (nodes.length > 0) return [];
  return [
    issue(
      'nodes',
      'missing_field',
      'nodes array must be non-empty',
      'call write_canvas_json with at least one node',
    ),
  ];
}

/**
 * Shots that are missing or no array count as none, so a storyboard without a shot list gets one
 * finding for the list and none for single shots.
 */
export function checkStoryboardShots({ nodes }: CanvasEnvelope): CanvasValidationIssue[] {
  return nodes.filter(isStoryboard).flatMap((node) => {
    const shots = rawShotsOf(node);
    const path = `nodes[${node.id}].data.shots`;
    if (shots.length === 0) {
      return [
        issue(
          path,
          'missing_field',
          'storyboard node must have non-empty data.shots[]',
          'parse shots from storyboard.md Shot List',
        ),
      ];
    }
    return shots.flatMap((shot, index) => validateStoryboardShot(withShotType(shot), `${path}[${index}]`));
  });
}

/** Whoever adds a shot by hand may leave its size open. */
function withShotType(shot: unknown): unknown {
  return isPlainObject(shot) && shot.shotType === '' ? { ...shot, shotType: 'A-roll' } : shot;
}

/**
 * Nodes without a data object are passed over. Video types answer to the frame of the project
 * alone, the others to the rules of their own type.
 */
export function checkCanvasNodeData(
  { nodes }: CanvasEnvelope,
  context: CanvasRuleContext = {},
): CanvasValidationIssue[] {
  return nodes.filter(isPlainObject).flatMap((node) => {
    if (!isPlainObject(node.data)) return [];
    return isVideoType(node.type)
      ? checkVideo(node, node.data, context)
      : checkData(node, node.data, context);
  });
}

function checkVideo(
  { id, type }: Record<string, unknown>,
  data: Record<string, unknown>,
  { projectType, aspectRatio }: CanvasRuleContext,
): CanvasValidationIssue[] {
  const frame = frameOf(projectType, aspectRatio);
  const suggestion = `set width: ${frame.width}, height: ${frame.height}`;
  // Missing sizes are told apart from wrong ones and end the check, since a comparison with the
  // frame would say nothing more.
  if (!isNumeric(data.width) || !isNumeric(data.height)) {
    const message = `${type} requires numeric width and height`;
    return [issue(`nodes[${id}].data.width`, 'missing_field', message, suggestion)];
  }
  // A size written as text would never strictly equal a number, so both are converted before they
  // are compared.
  const [width, height] = [Number(data.width), Number(data.height)];
  if (width === frame.width && height === frame.height) return [];
  const message = `${type} uses ${width}×${height}; project aspect ${frame.ratio} requires ${frame.width}×${frame.height}`;
  return [issue(`nodes[${id}].data`, 'schema_mismatch', message, suggestion)];
}

function checkData(
  { id, type }: Record<string, unknown>,
  data: Record<string, unknown>,
  context: CanvasRuleContext,
): CanvasValidationIssue[] {
  // The field brings its own dot: '.size' gives nodes[a].data.size, while '' points at the data as
  // a whole.
  const missing = (field: string, message: string, suggestion?: string) =>
    issue(`nodes[${id}].data${field}`, 'missing_field', message, suggestion);
  const issues: CanvasValidationIssue[] = [];
  switch (type) {
    case 'aiImage':
      // A size is enough by itself, but width and height count only together: a width alone is
      // still reported.
      if (isBlank(data.size) && !(isNumeric(data.width) && isNumeric(data.height))) {
        const { size } = frameOf(context.projectType, context.aspectRatio);
        issues.push(missing('.size', 'aiImage requires data.size or width/height', `set size to "${size}"`));
      }
      break;
    case 'aiAudio':
      // Either of the two texts is enough. As neither is the one to blame, the finding points at
      // the data.
      if (isBlank(data.prompt) && isBlank(data.text)) {
        const hint = 'copy dialogue from storyboard shot into data.text or data.prompt';
        issues.push(missing('', 'aiAudio requires data.prompt or data.text', hint));
      }
      // The voice is checked even when the text is missing, so one node can bring two findings.
      issues.push(...checkVoice(`nodes[${id}].data.voice`, data.voice, context.allowedVoiceIds ?? []));
      break;
    case 'aiSfx':
      if (isBlank(data.prompt)) {
        const hint = 'use English SFX generation prompt from storyboard customFields.sfx';
        issues.push(missing('.prompt', 'aiSfx requires non-empty data.prompt', hint));
      }
      break;
    case 'aiMusic':
      if (isBlank(data.caption)) {
        const hint = 'set a short music concept caption';
        issues.push(missing('.caption', 'aiMusic requires non-empty data.caption', hint));
      }
      if (isBlank(data.lyrics)) {
        const hint = 'set lyrics text or [Instrumental]';
        issues.push(missing('.lyrics', 'aiMusic requires non-empty data.lyrics', hint));
      }
      break;
    case 'aiText':
      if (isBlank(data.prompt)) issues.push(missing('.prompt', 'aiText requires non-empty data.prompt'));
      break;
  }
  return issues;
}

function checkVoice(path: string, voice: unknown, allowed: readonly string[]): CanvasValidationIssue[] {
  // Without a list of allowed voices nothing can be compared, so even a blank voice passes.
  if (allowed.length === 0) return [];
  const suggestion = `use a catalog voice_id, e.g. ${allowed.slice(0, 3).join(', ')} (${allowed.length} available)`;
  if (isBlank(voice)) {
    return [
      issue(path, 'missing_field', 'aiAudio requires data.voice from the TTS voice catalog', suggestion),
    ];
  }
  // Spaces around the id are forgiven, other letter case is not: " v1 " matches v1, "V1" does not.
  if (allowed.includes((voice as string).trim())) return [];
  return [issue(path, 'invalid_ref', `aiAudio voice "${voice}" is not in the TTS catalog`, suggestion)];
}

export function checkCanvasEdgeRefs({ nodes, edges }: CanvasEnvelope): CanvasValidationIssue[] {
  const byId = new Map(nodes.filter(isPlainObject).map((node) => [node.id, node]));
  const shotsOf = new Map(nodes.filter(isStoryboard).map((node) => [node.id, shotIdsOf(node)]));
  // An empty string is never a valid end, even if a node should have it as its id.
  const exists = (id: unknown) => typeof id === 'string' && id !== '' && byId.has(id);

  return edges.flatMap((entry, index) => {
    // An entry that is no object is read as an edge without ends, which gives a finding for its
    // source and one for its target.
    const edge = isPlainObject(entry) ? entry : {};
    const issues = (['source', 'target'] as const)
      .filter((end) => !exists(edge[end]))
      .map((end) =>
        issue(
          `edges[${index}].${end}`,
          'invalid_ref',
          `edge ${end} "${edge[end]}" does not exist`,
          'use an existing node id from nodes[].id',
        ),
      );
    const { source, sourceHandle } = edge;
    // Only handles that begin with "shot-" name a shot. For others the ends are all that is
    // checked.
    if (typeof sourceHandle !== 'string' || !sourceHandle.startsWith('shot-')) return issues;
    // A source that is no storyboard has no shots, so a shot handle on it is always reported.
    const shotIds = shotsOf.get(source) ?? new Set();
    const shotId = sourceHandle.slice('shot-'.length);
    if (shotIds.has(shotId)) return issues;
    const meant = findMeantShot(shotId, shotIds);
    return [
      ...issues,
      issue(
        `edges[${index}].sourceHandle`,
        'invalid_ref',
        `${sourceHandle} does not match a shot id on storyboard node ${source}`,
        meant
          ? `use shot-${meant}`
          : shotIds.size > 0
            ? `${shotId} is missing in nodes[${source}].data.shots: add the shot there`
            : 'add the shot to storyboard.data.shots first',
      ),
    ];
  });
}

/** The one shot whose id is written otherwise: "2" or "s2" for S02. */
function findMeantShot(shotId: string, shotIds: ReadonlySet<string>): string | undefined {
  // Splits an id into letters and number, without case or leading zeros: "S02" gives "s" and "2",
  // "2" gives "" and "2". An id of another form, such as "1s0", gives neither.
  const read = (id: string) => /^(\D*)0*(\d+)$/.exec(id.toLowerCase()) ?? [];
  const [, letters, number] = read(shotId);
  const alike = [...shotIds].filter((id) => {
    const [, own, ownNumber] = read(id);
    // Two unreadable ids would both have an undefined number and seem alike, hence the first test.
    // An id without letters fits any letters; otherwise they must agree.
    return number !== undefined && number === ownNumber && (letters === '' || letters === own);
  });
  // With both S02 and A2 on the board, "2" could mean either, so nothing is proposed.
  return alike.length === 1 ? alike[0] : undefined;
}

function isStoryboard(node: unknown): node is Record<string, unknown> {
  return isPlainObject(node) && node.type === 'storyboard';
}

function rawShotsOf({ data }: Record<string, unknown>): unknown[] {
  return isPlainObject(data) && Array.isArray(data.shots) ? data.shots : [];
}

/**
 * Shots without a text id are left out, so no handle can match them.
 */
function shotIdsOf(node: Record<string, unknown>): ReadonlySet<string> {
  const ids = rawShotsOf(node).flatMap((shot) =>
    isPlainObject(shot) && typeof shot.id === 'string' ? [shot.id] : [],
  );
  return new Set(ids);
}
