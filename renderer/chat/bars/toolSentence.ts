import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { baseNameOf } from '../../../common/paths';
import { t, uiLanguage } from '../../language';
import { toolTitle } from '../parts/read/toolKinds';

type Arguments = Record<string, unknown>;
/** The key of a sentence and what stands in it; nothing when the arguments do not say enough. */
type Sentence = (given: Arguments) => [key: string, words?: Record<string, string>] | undefined;

const LONGEST_QUOTE = 120;

/** A sentence that quotes an argument. */
const quoting =
  (key: string, field: string): Sentence =>
  (given) => {
    const quote = textOf(given[field])?.trim();
    return quote ? [key, { quote: shorten(quote) }] : undefined;
  };

/** As the address bar shows it, whatever else the address holds. */
const openSite: Sentence = ({ url }) => {
  const address = textOf(url) ?? '';
  return URL.canParse(address) ? ['site', { host: new URL(address).host }] : undefined;
};

/** Where it goes, and whether everybody can read it there. */
function publishArticle({ targets, mode, article }: Arguments): ReturnType<Sentence> {
  const ids = Array.isArray(targets) ? targets.map(String) : [];
  const names = ids.map((id) => t(`publishing.platformNames.${id}`, { defaultValue: shorten(id) }));
  const title = (isPlainObject(article) && textOf(article.title)?.trim()) || '';
  const platforms = new Intl.ListFormat(uiLanguage()).format(names);
  return [mode === 'direct' ? 'publish' : 'saveDraft', { quote: shorten(title), platforms }];
}

/** The tools that ask before they work. */
const SENTENCES: Readonly<Record<string, Sentence>> = {
  zeravuraru_edit: ({ action, filePath }) => {
    const file = textOf(filePath);
    const key = action === 'read' || action === 'list' ? 'readFilm' : 'writeFilm';
    return [key, { file: file && baseNameOf(file) !== 'index.html' ? ` ${baseNameOf(file)}` : '' }];
  },
  // Only for the page of a film they ask.
  workspace_edit_file: () => ['writeFilm', { file: '' }],
  workspace_write_file: () => ['writeFilm', { file: '' }],
  patch_zeravuraru_timeline: () => ['timeline'],
  apply_effect_pack: quoting('effect', 'packId'),
  editing_backend_execute: ({ phase }) => [phase === 'render' ? 'render' : 'cut'],
  patch_visual_spec: (given) => {
    const changes = Object.values(given).flatMap((value) => textOf(value) ?? []);
    return changes.length > 0 ? ['look', { quote: shorten(changes.join(' · ')) }] : undefined;
  },
  patch_vudezi_brief: () => ['brief'],
  modify_image: quoting('picture', 'prompt'),
  generate_audio: quoting('voice', 'input'),
  generate_sfx: (given) => quoting('sounds', 'prompt')(given) ?? quoting('sounds', 'nodeId')(given),
  ffmpeg: workOnMedia,
  generate_ppt: quoting('slides', 'title'),
  social_download: quoting('download', 'platform'),
  publish_article: publishArticle,
  navigate: openSite,
};

/** What a tool will do when it may, in one sentence. */
export function toolSentence(toolName: string, args: string): string {
  const record = tryParseJson(args);
  // Tools of a server carry its name before their own.
  const known = Object.keys(SENTENCES).find((name) => toolName === name || toolName.endsWith(`_${name}`));
  const [key, words] = (known && SENTENCES[known]?.(isPlainObject(record) ? record : {})) || [
    'other',
    { name: toolTitle(toolName) },
  ];
  return t(`chat.toolWill.${key}`, words);
}

/** What becomes of which files. */
function workOnMedia(given: Arguments): ReturnType<Sentence> {
  const { action, inputPath, inputPaths, audioPath, subtitlePath, outputPath } = given;
  const names = [inputPath, inputPaths, audioPath, subtitlePath].flat().flatMap((path) => textOf(path) ?? []);
  const output = textOf(outputPath);
  if (names.length === 0 || !output) return undefined;
  const files = `${shorten(names.map(baseNameOf).join(', '))} → ${baseNameOf(output)}`;
  return ['media', { work: t(`chat.mediaWork.${textOf(action)}`), files }];
}

function shorten(text: string): string {
  const line = text.replace(/\s+/g, ' ');
  return line.length > LONGEST_QUOTE ? `${line.slice(0, LONGEST_QUOTE)}…` : line;
}
