/*
 * Builds the texts that ask a model to rewrite a video prompt, and takes the rewritten prompt out
 * of its reply. `TEXTS` pairs each mode with its instructions; `buildEnhanceMessages` joins them
 * with the order of the attachments and the rules for the language, and fills in the placeholders
 * last. `extractEnhancedPrompt` consults the same table to know whether to expect JSON. Sending is
 * up to the caller, who must attach the pictures in the order that the text announces.
 */
import type { QuorvelStudioMode } from '../../../common/generation';
import ads2v from '../../../resources/instructions/prompt-enhancement/ads2v.md';
import i2v from '../../../resources/instructions/prompt-enhancement/i2v.md';
import r2v from '../../../resources/instructions/prompt-enhancement/r2v.md';
import rv2v from '../../../resources/instructions/prompt-enhancement/rv2v.md';
import t2vSystem from '../../../resources/instructions/prompt-enhancement/t2v-system.md';
import v2v from '../../../resources/instructions/prompt-enhancement/v2v.md';

type Language = 'en' | 'zh';

const specialisedIn = (task: string) => `You are a helpful assistant specialised in ${task}.`;

interface ModeTexts {
  system: string;
  /** Stands before the user's own prompt, which is sent alone where there is none. */
  user?: string;
  /** The pictures are subjects that the prompt names, and the answer comes as JSON. */
  namesImages?: true;
}

const editing = { system: specialisedIn('video editing'), user: v2v };
/**
 * The type demands an entry for each mode, so a new mode does not compile until it has its texts.
 */
const TEXTS: Record<QuorvelStudioMode, ModeTexts> = {
  t2v: { system: t2vSystem },
  v2v: editing,
  mv2v: editing,
  i2v: { system: specialisedIn('image-to-video generation'), user: i2v },
  r2v: { system: specialisedIn('subject-to-video generation'), user: r2v, namesImages: true },
  rv2v: { system: specialisedIn('video editing with reference'), user: rv2v, namesImages: true },
  ads2v: { system: specialisedIn('ads insertion'), user: ads2v },
};

/**
 * The keys are the names of placeholders: `{output_language}` in a template is replaced by the
 * value for the chosen language.
 */
const LANGUAGES = {
  en: { output_language: 'English', output_language_zh: '英文', output_length: '60 至 200 个英文单词' },
  zh: {
    output_language: 'Simplified Chinese',
    output_language_zh: '简体中文',
    output_length: '60 至 200 个汉字',
  },
};

/** What follows a template when the rewrite is to be in Chinese, however much of the template is English. */
const IN_CHINESE = '整个改写结果必须使用简体中文书写；如果以 JSON 回答，"rewritten_text" 字段的内容也一样。';
/**
 * Added only to templates that mention `image0`, so that the tags still match the names given to
 * the attachments.
 */
const KEEP_IMAGE_TAGS = 'image0、image1 等标记保持小写英文原样，不要翻译成“参考图”。';

const IMAGE_RULES = {
  en: 'CRITICAL: every reference to a reference image must use "image0", "image1", ... (lower case, in upload order), never "reference image" without its tag. image0 is the first reference image, not a frame of the source video.',
  zh: '关键规则：凡是提到参考图，都必须使用 "image0"、"image1" 等标记（小写，按上传顺序），不要只写“参考图”。image0 是第一张参考图，不是源视频的画面。用户写的 "@imageN" 指的就是那一张图：结果中写 "imageN"，并且只描述这张图里确实看得见的内容；不要带 "@"，也不要写 "slot"。源视频的画面称为 frame0、frame1 等，不能占用 image0。',
};

/**
 * Takes the place of `{inputs}` when there are no attachments to list. Its own `{image_num}` is
 * filled in later, together with the rest of the template.
 */
const DEFAULT_INPUTS = `1. The first 3 images are frames of the source video, named frame0, frame1, frame2.
2. The next {image_num} images are reference images, named image0, image1, ...
3. An original instruction, which may be in Chinese.`;

export interface EnhanceMessages {
  systemPrompt: string;
  userText: string;
}

/** `frames` come first among the attachments; `imageSlots` tells the slot of each picture after them. */
export function buildEnhanceMessages(options: {
  mode: QuorvelStudioMode;
  prompt: string;
  language: Language;
  frames: number;
  /**
   * Names follow the slots, not the positions: `[0, 2]` gives `image0` and `image2`.
   */
  imageSlots: readonly number[];
}): EnhanceMessages {
  const { mode, prompt, language, frames, imageSlots } = options;
  const { system, user, namesImages } = TEXTS[mode];
  const hasAttachments = frames + imageSlots.length > 0;
  const order = hasAttachments ? attachmentOrder(language, frames, imageSlots) : undefined;
  // `image_num` is at least 1, so that the default inputs do not speak of the next 0 images.
  const words = {
    ...LANGUAGES[language],
    user_prompt: prompt,
    original_text: prompt,
    image_num: String(Math.max(1, imageSlots.length)),
  };
  const systemPrompt = fill(inLanguage(system.trim(), language), words);
  // Where a mode has no template, the prompt goes out as typed, without the order of attachments
  // or any image rules.
  if (!user) return { systemPrompt, userText: prompt };

  // The order appears once: in place of `{inputs}` if the template has it, else as a paragraph
  // ahead of the template.
  const saysInputs = user.includes('{inputs}');
  // The replacement is a function because a plain string would have its `$` sequences interpreted.
  // Entries that are undefined or false are filtered out before joining.
  const paragraphs = [
    saysInputs ? undefined : order,
    inLanguage(
      user.trim().replace('{inputs}', () => order ?? DEFAULT_INPUTS),
      language,
    ),
    namesImages && IMAGE_RULES[language],
  ];
  return { systemPrompt, userText: fill(paragraphs.filter(Boolean).join('\n\n'), words) };
}

/** All at once: what a user typed may look like a placeholder itself. */
function fill(template: string, words: Record<string, string>): string {
  // Text that has been put in is not scanned again, so a prompt that contains "{image_num}" keeps
  // it. Placeholders without a word stay as they are.
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) => words[name] ?? placeholder);
}

function inLanguage(template: string, language: Language): string {
  if (language === 'en') return template;
  return [template, IN_CHINESE + (template.includes('image0') ? KEEP_IMAGE_TAGS : '')].join('\n\n');
}

/**
 * Two frames and the slots `[0, 2]` give five numbered lines: frame0, frame1, image0, image2 and
 * the instruction. The total counts only the four pictures.
 */
function attachmentOrder(language: Language, frames: number, imageSlots: readonly number[]): string {
  const frameNames = Array.from({ length: frames }, (_, index) => `frame${index}`);
  const imageNames = imageSlots.map((slot) => `image${slot}`);
  const total = frames + imageSlots.length;
  // Both lists must keep the same four places: heading, line for a frame, line for an image,
  // closing.
  const [heading, frameLine, imageLine, closing] =
    language === 'zh'
      ? [
          `附件共 ${total} 张图片，必须以下面的顺序为准，忽略其他任何关于附件顺序的说明：`,
          (name: string) => `源视频的画面 ${name}：描述视频中的主体时只看它`,
          (name: string) => `参考图 ${name}：描述“来自 ${name}”的内容时只看它`,
          '用户的原始编辑指令',
        ]
      : [
          'The attachments come in this order, which must be followed; ignore any other text about their order:',
          (name: string) =>
            `${name} of the source video: look at it alone to describe the subject in the video`,
          (name: string) =>
            `${name}, a reference image: look at it alone to describe what comes "from ${name}"`,
          "The user's original editing instruction",
        ];
  const lines = [...frameNames.map(frameLine), ...imageNames.map(imageLine), closing];
  return [heading, ...lines.map((line, index) => `${index + 1}. ${line}`)].join('\n');
}

/**
 * "zh-CN", "CN" and "Simplified Chinese" all give `zh`. Whatever is not recognised, including a
 * value that is no string, gives `en`.
 */
export function normalizeEnhanceLanguage(language: unknown): Language {
  const wanted = typeof language === 'string' ? language.trim().toLowerCase() : '';
  const isChinese = wanted.startsWith('zh') || ['cn', '中文'].includes(wanted) || wanted.includes('chinese');
  return isChinese ? 'zh' : 'en';
}

/** The rewritten prompt in a model's reply. A reply that breaks off, or holds no such field, is used as far as it goes. */
export function extractEnhancedPrompt(mode: QuorvelStudioMode, reply: string): string {
  const text = reply.trim();
  if (!TEXTS[mode].namesImages) return text;
  // The two fences are removed separately, since a reply that breaks off has an opening one but no
  // closing one.
  const json = text.replace(/^```(?:json)?\s*/i, '').replace(/\s*```$/, '');
  // From strict to lenient: whole JSON, then the one field cut out of broken JSON, then the reply
  // as it stands.
  return readFields(json) ?? readCutOff(json) ?? text;
}

function readFields(json: string): string | undefined {
  try {
    // `Object` turns `null` into an empty object, which can be destructured without throwing.
    const { rewritten_text, prompt } = Object(JSON.parse(json));
    // A blank or missing `rewritten_text` gives way to `prompt`; if neither holds text, the result
    // is undefined and the next attempt follows.
    return [rewritten_text, prompt].find((field) => typeof field === 'string' && field.trim())?.trim();
  } catch {
    return undefined;
  }
}

function readCutOff(json: string): string | undefined {
  // Takes plain characters and whole escape pairs up to the closing quote or the end of the reply.
  // From `{"rewritten_text": "A \"red\" ca` it gets `A \"red\" ca`, which the parse below turns
  // into `A "red" ca`.
  const [, quoted] = /"rewritten_text"\s*:\s*"((?:[^"\\]|\\.)*)"/s.exec(json) ?? [];
  if (!quoted?.trim()) return undefined;
  try {
    return JSON.parse(`"${quoted}"`).trim();
  } catch {
    return quoted.trim();
  }
}
