/*
 * Turns the loose rows that agents and tables deliver into shots of one fixed shape, and also
 * checks, documents and classifies shots. The two field lists are shared: normalizing takes its
 * aliases from both, validating from the first, and the Markdown reference prints its tables from
 * them. Normalizing fills gaps without reporting them, while validating changes nothing and
 * returns issues. Durations have a parser of their own, since they may come as numbers, plain text
 * or time codes.
 */
import { z } from 'zod';
import { isPlainObject, toJsonSafeValue } from '../json';

/**
 * The keys must all be present, but only `id` and `shotType` refuse an empty string. A shot
 * without speech therefore carries `dialogue: ""`; leaving the key out fails.
 */
export const storyboardShotSchema = z.object({
  id: z.string().min(1),
  /** Counts from 1. */
  shotNumber: z.number().int().positive(),
  scene: z.string(),
  shotType: z.string().min(1),
  description: z.string(),
  dialogue: z.string(),
  cameraMovement: z.string(),
  /** Seconds. */
  duration: z.number().min(0),
  customFields: z.record(z.string(), z.unknown()),
});

/** One row of a storyboard: an entry of a storyboard node's `shots`, or a row of the Shot List in storyboard.md. */
export type StoryboardShot = z.infer<typeof storyboardShotSchema>;

export interface StoryboardField {
  key: string;
  /** Other names under which agents and tables deliver the field, in any letter case. */
  aliases?: string[];
  /** The columns of storyboard.md the value comes from. */
  mapFrom?: string[];
  /**
   * Here it only sets the tick in the printed reference. What validation demands stands in the
   * schema, so change the two together.
   */
  required: boolean;
  promptLabel?: string;
  prompt?: string;
}

/**
 * A key that is not part of a shot does not compile, but the compiler will not notice a schema
 * field that has no row here.
 */
export const STORYBOARD_SHOT_FIELDS: (StoryboardField & {
  key: keyof StoryboardShot;
  type: 'string' | 'number' | 'record';
})[] = [
  {
    key: 'id',
    type: 'string',
    required: true,
    aliases: ['shotId', 'shot_id', '镜头ID'],
    prompt: '沿用 Shot List 的编号，唯一；edge sourceHandle 为 shot-{id}',
  },
  { key: 'shotNumber', type: 'number', required: true, prompt: '从 1 递增' },
  {
    key: 'scene',
    type: 'string',
    required: true,
    aliases: ['sceneName', '画面'],
    mapFrom: ['Visual Action', 'Subject / Product Role'],
    prompt: '画面/场景',
  },
  {
    key: 'shotType',
    type: 'string',
    required: true,
    aliases: ['type', '景别'],
    mapFrom: ['Shot Type'],
    prompt: 'A-roll | B-roll | Insert | Graphic | Reaction | Hero',
  },
  {
    key: 'description',
    type: 'string',
    required: true,
    aliases: ['desc', '画面描述'],
    mapFrom: ['Visual Action'],
    prompt: '画面描述',
  },
  {
    key: 'dialogue',
    type: 'string',
    required: true,
    aliases: ['lines', 'narration', 'voiceOver', '口播', '旁白', '台词', 'scriptSegment'],
    mapFrom: ['Script Segment'],
    promptLabel: '旁白/台词',
    prompt: '口播原文；无口播填 ""',
  },
  {
    key: 'cameraMovement',
    type: 'string',
    required: true,
    aliases: ['framingCamera', 'camera', 'movement', '运镜', '机位'],
    mapFrom: ['Framing & Camera'],
    promptLabel: '镜头运动',
    prompt: '景别+机位+角度+运镜，如「中近景固定」；无则 ""',
  },
  {
    key: 'duration',
    type: 'number',
    required: true,
    aliases: ['time', 'durationSec', 'durationSeconds', '时长'],
    mapFrom: ['Time'],
    prompt: '秒数；可由 customFields.time 解析',
  },
  { key: 'customFields', type: 'record', required: true },
];

/** The well-known keys of `customFields`; a shot may hold any others. */
export const STORYBOARD_SHOT_CUSTOM_FIELDS: StoryboardField[] = [
  {
    key: 'audioLayer',
    required: false,
    aliases: ['audio', 'audioType'],
    mapFrom: ['Audio Layer'],
    promptLabel: '音频层',
    prompt: 'On-camera Speech | VO | Sound Effect Beat | Music-driven | Silent',
  },
  {
    key: 'sfx',
    required: false,
    aliases: ['soundEffect', '音效'],
    mapFrom: ['sfx'],
    promptLabel: '音效',
    prompt: '音效意图，照抄分镜（可中文）；无则 "—"；驱动 aiSfx',
  },
  {
    key: 'bgm',
    required: false,
    promptLabel: '配乐（备注）',
    prompt: '通常留空；版本级配乐见 storyboard handoff Leave For Final Cut',
  },
  { key: 'needsFirstFrame', required: false, prompt: '"true" 时必走 aiImage→aiVideo' },
  { key: 'imagePrompt', required: false, prompt: '首帧/参考图 prompt' },
  { key: 'time', required: false, mapFrom: ['Time'], prompt: '原始时间码如 0-8s，供 duration 解析' },
  {
    key: 'speaker',
    required: false,
    aliases: ['角色台词方', 'speakerName'],
    promptLabel: '说话人',
    prompt: '短剧/剧情对话：说话角色名或代号（来自 storyboard.md 的 Speaker 列）',
  },
  {
    key: 'emotion',
    required: false,
    aliases: ['情绪', 'tone'],
    promptLabel: '情绪',
    prompt: '短剧/剧情对话：角色当下情绪（来自 storyboard.md 的 Emotion 列）',
  },
  {
    key: 'characterRef',
    required: false,
    aliases: ['character', '角色Ref'],
    promptLabel: 'characterRef',
    prompt: '短剧：角色引用 id（用于 characters/{id}.json 锚点解析）',
  },
  {
    key: 'locationRef',
    required: false,
    aliases: ['location', '场景Ref'],
    promptLabel: 'locationRef',
    prompt: '短剧：场景引用 id（用于 locations/{id}.json 锚点解析）',
  },
  {
    key: 'identityAnchorRef',
    required: false,
    aliases: ['Identity Anchor Ref', 'anchorRef', '身份锚点Ref'],
    promptLabel: 'identityAnchorRef',
    prompt: '短剧：身份锚点引用（用于连续性与镜头锚定）',
  },
  {
    key: 'heroMoment',
    required: false,
    aliases: ['hero_moment', 'hero', '高潮点'],
    promptLabel: 'heroMoment',
    prompt: '短剧：集末/反转/高潮镜头标记（true/"true"）',
  },
];

/**
 * Aliases are stored in lower case, so look them up in lower case too. In a Map, a delivered key
 * such as `constructor` finds nothing inherited.
 */
const keysByAlias = (fields: StoryboardField[]) =>
  new Map(fields.flatMap(({ key, aliases = [] }) => aliases.map((alias) => [alias.toLowerCase(), key])));
const FIELD_OF_ALIAS = keysByAlias(STORYBOARD_SHOT_FIELDS);
const CUSTOM_FIELD_OF_ALIAS = keysByAlias(STORYBOARD_SHOT_CUSTOM_FIELDS);

/** Makes a whole shot of whatever an agent or a table delivered; never fails. */
export function normalizeStoryboardShot(
  raw: unknown,
  { nodeId, index }: { nodeId: string; index: number },
): StoryboardShot {
  // Anything but a plain object counts as an empty row: `null` at index 0 of node `n1` becomes
  // shot 1 with the id `shot-n1-1`, the type `A-roll` and duration 0.
  const entries = isPlainObject(raw) ? Object.entries(raw) : [];
  const own = new Map<string, unknown>(entries);
  const byAlias = new Map<string, unknown>();
  const custom = new Map<string, unknown>();
  const keep = (key: string, value: unknown) => {
    // A value whose copy is undefined leaves no entry, so an alias further down may still fill the
    // key.
    const copy = toJsonSafeValue(value);
    if (copy !== undefined) custom.set(key, copy);
  };
  const customFields = own.get('customFields');
  // This must run before the aliases, which only fill keys that are still free: with
  // `customFields.sfx` set, a `soundEffect` beside it is ignored.
  if (isPlainObject(customFields)) for (const [key, value] of Object.entries(customFields)) keep(key, value);

  for (const [key, value] of entries) {
    const field = FIELD_OF_ALIAS.get(key.toLowerCase());
    const customField = CUSTOM_FIELD_OF_ALIAS.get(key.toLowerCase());
    if (field) {
      // The first alias in the row's own order wins: `{ lines: 'a', narration: 'b' }` gives the
      // dialogue 'a'.
      if (!byAlias.has(field)) byAlias.set(field, value);
    } else if (customField && !custom.has(customField)) keep(customField, value);
  }
  // As an alias, `time` may already supply the duration; here its text is kept as well. `{ time:
  // '0-8s' }` ends with duration 8 and `customFields.time` '0-8s'. An empty `customFields.time`
  // counts as absent.
  const time = own.get('time');
  if (typeof time === 'string' && !custom.get('time')) custom.set('time', time);

  // The exact key decides as soon as it is present, whatever it holds: beside `scene: null`, a
  // `sceneName` is not looked at and the scene becomes empty.
  const given = (key: keyof StoryboardShot) => (own.has(key) ? own.get(key) : byAlias.get(key));
  const textOf = (key: keyof StoryboardShot, otherwise = '') => {
    const value = given(key);
    return typeof value === 'string' ? value : otherwise;
  };
  // A number written as text does not count: '3' at index 4 gives shot number 5.
  const shotNumber = given('shotNumber');
  return {
    id: textOf('id', `shot-${nodeId}-${index + 1}`),
    shotNumber: Number.isFinite(shotNumber) ? (shotNumber as number) : index + 1,
    scene: textOf('scene'),
    shotType: textOf('shotType', 'A-roll'),
    description: textOf('description'),
    dialogue: textOf('dialogue'),
    cameraMovement: textOf('cameraMovement'),
    duration: readDuration(given('duration'), custom.get('time')),
    customFields: Object.fromEntries(custom),
  };
}

/** The first text found decides, even when it holds no number. */
function readDuration(value: unknown, time: unknown): number {
  // A number is taken without rounding: 2.5 stays 2.5, while the text '2.5' becomes 3.
  if (Number.isFinite(value)) return value as number;
  // The time code is read only when the duration is not text: 'soon' beside '0-8s' gives 0, a
  // missing duration beside it gives 8.
  const text = typeof value === 'string' ? value : time;
  return typeof text === 'string' ? parseShotDurationSeconds(text) : 0;
}

/** Whole seconds of a time code or a duration: "0-8s" and "7.6 sec" are both 8. */
export function parseShotDurationSeconds(text: string): number {
  const trimmed = text.trim();
  if (['', '—', '-'].includes(trimmed)) return 0;
  // The range is tried first: '3-7.5s' spans 4.5 and rounds to 5, where the search for a single
  // duration would find 7.5 and give 8.
  const [, from, to] = /(\d+(?:\.\d+)?)\s*[-–—]\s*(\d+(?:\.\d+)?)/.exec(trimmed) ?? [];
  // A range that runs backwards falls through to the next step: '10-5s' is then read as 5 seconds,
  // and '10-5' as 0.
  if (to !== undefined && Number(to) >= Number(from)) return Math.round(Number(to) - Number(from));
  // The word boundary keeps '5 shots' from being five seconds. Without a unit the whole text must
  // be a number, so that one gives 0 and a bare '12' gives 12.
  const seconds = /(\d+(?:\.\d+)?)\s*(?:s|secs?|seconds?)\b/i.exec(trimmed)?.[1] ?? trimmed;
  return Number.isFinite(Number(seconds)) ? Math.round(Number(seconds)) : 0;
}

export interface StoryboardShotIssue {
  path: string;
  /**
   * A value of the wrong type is a `missing_field` as well; an empty `id` is a `schema_mismatch`.
   */
  code: 'missing_field' | 'schema_mismatch';
  message: string;
  suggestion?: string;
  /** Whether a known alias may hold the value. */
  autoFixable: boolean;
}

/**
 * An empty list means that the shot is valid; a bad one does not throw. With the prefix
 * `shots[2]`, a missing scene is reported at `shots[2].scene`, and a value that is no object at
 * `shots[2].shot`.
 */
export function validateStoryboardShot(value: unknown, pathPrefix: string): StoryboardShotIssue[] {
  const { error } = storyboardShotSchema.safeParse(value);
  return (error?.issues ?? []).map((issue) => {
    // This goes by the field, not by what the row holds: a missing `scene` is marked fixable even
    // when no `sceneName` was delivered, a missing `shotNumber` is not, having no aliases.
    const aliases = STORYBOARD_SHOT_FIELDS.find(({ key }) => key === issue.path[0])?.aliases;
    return {
      path: `${pathPrefix}.${issue.path.join('.') || 'shot'}`,
      code: issue.code === 'invalid_type' ? 'missing_field' : 'schema_mismatch',
      message: issue.message,
      ...(aliases && {
        suggestion: `map existing field ${aliases.map((alias) => `\`${alias}\``).join(', ')} to \`${String(issue.path[0])}\``,
      }),
      autoFixable: aliases !== undefined,
    };
  });
}

/** The fields as the agents' instructions show them, in Markdown. */
export function renderStoryboardShotFieldReference(): string {
  const explain = ({ key, promptLabel = key, prompt }: StoryboardField) =>
    prompt ? `${promptLabel} — ${prompt}` : promptLabel;
  const source = ({ mapFrom }: StoryboardField) => mapFrom?.join(' / ') ?? '—';
  const mark = ({ required }: StoryboardField) => (required ? '✓' : '');
  const row = (...cells: string[]) => `| ${cells.join(' | ')} |`;
  // Typed as a shot, so that a field added to the schema must be added to the example too.
  const example: StoryboardShot = {
    id: 'S01',
    shotNumber: 1,
    scene: '',
    shotType: 'A-roll',
    description: '',
    dialogue: '',
    cameraMovement: '',
    duration: 0,
    customFields: { audioLayer: '', sfx: '—', time: '0-8s' },
  };
  return [
    '### shot 顶层字段（字段存在性 required；`cameraMovement` / `dialogue` 值允许 `""`）',
    '',
    '| 字段 | 类型 | 必填 | storyboard 来源 | 说明 |',
    '|------|------|------|-----------------|------|',
    ...STORYBOARD_SHOT_FIELDS.map((field) =>
      row(`\`${field.key}\``, field.type, mark(field), source(field), explain(field)),
    ),
    '',
    '### shot.customFields（well-known）',
    '',
    '| 键 | 必填 | storyboard 来源 | 说明 |',
    '|----|------|-----------------|------|',
    ...STORYBOARD_SHOT_CUSTOM_FIELDS.map((field) =>
      row(`\`customFields.${field.key}\``, mark(field), source(field), explain(field)),
    ),
    '',
    '### shot JSON 示例',
    '',
    '```json',
    JSON.stringify(example, null, 2),
    '```',
  ].join('\n');
}

/** In a film with a speaker only these have pictures of their own. */
export function isCutaway(shotType: string): boolean {
  // Matches anywhere in the text and in any letter case, so 'broll' and 'Graphic / B-roll' count.
  return /b-?roll|insert/i.test(shotType);
}

/** "Graphic", also with its name in another language behind it; "Graphic / B-roll" has a picture of its own. */
const GRAPHIC = /^[^A-Za-z]*graphic[^A-Za-z]*$/i;

/** Drawn by the film's page, as a chart is. */
export function isGraphic(shotType: string): boolean {
  // No other Latin letter may stand beside the word: 'Infographic' and 'Graphics' fail. A type is
  // therefore never both a graphic and a cutaway.
  return GRAPHIC.test(shotType);
}
