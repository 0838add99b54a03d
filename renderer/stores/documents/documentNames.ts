import { ownValue } from '../../../common/json';
import { baseNameOf, toSlashes } from '../../../common/paths';
import { unquoteFrontmatterValue } from '../../../common/pipeline';

/** The labels of the planning documents, by file name in lower case. */
export const ARTIFACT_LABEL_KEYS: Readonly<Record<string, string>> = {
  'topic.md': 'documents.artifact.topic',
  'research.md': 'documents.artifact.research',
  'script.md': 'documents.artifact.script',
  'storyboard.md': 'documents.artifact.storyboard',
  'assets-prompts.md': 'documents.artifact.assetsPrompts',
  'series-bible.md': 'documents.artifact.seriesBible',
  'assets.md': 'documents.artifact.assets',
  'video-synthesis.md': 'documents.artifact.videoSynthesis',
  'publish.md': 'documents.artifact.publish',
  // What the editor says of the first cut.
  'zeravuraru-edit.md': 'documents.artifact.firstCut',
};

/** Stands in the list of documents for the project's own settings, which are no file. */
export const BASIC_INFO_PATH = 'project-type.config';

/** Nothing for a file that is no planning document of a project or an episode. */
export function artifactLabelOfPath(relativePath: string): { key: string; suffix?: number } | undefined {
  const name = /^(?:episodes\/[^/]+\/)?([^/]+)$/.exec(toSlashes(relativePath))?.[1]?.toLowerCase();
  if (!name) return undefined;
  const known = ownValue(ARTIFACT_LABEL_KEYS, name);
  if (known) return { key: known };
  const [, base, suffix] = /^(.+)-(\d+)\.md$/.exec(name) ?? [];
  const key = ownValue(ARTIFACT_LABEL_KEYS, `${base}.md`);
  return key ? { key, suffix: Number(suffix) } : undefined;
}

/** "Creative Script" for script.md, "Creative Script-2" for script-2.md; else the document's own title, else its file name. */
export function getDocumentDisplayName(document: {
  relativePath: string;
  frontmatterTitle?: string;
  translate: (key: string) => string;
}): string {
  const label = artifactLabelOfPath(document.relativePath);
  const text = label && document.translate(label.key);
  if (label && text && text !== label.key) {
    return label.suffix === undefined ? text : `${text}-${label.suffix}`;
  }
  return document.frontmatterTitle?.trim() || fileBaseName(document.relativePath).replace(/\.md$/i, '');
}

const HEADER_SEARCH_LENGTH = 8192;

/** The title in a document's header; a long header is not searched to its end. */
export function readFrontmatterTitle(text: string): string | undefined {
  const start = text.slice(0, HEADER_SEARCH_LENGTH);
  const header = /^\uFEFF?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??---/.exec(start)?.[1] ?? '';
  for (const line of header.split(/\r?\n/)) {
    const [, key, value = ''] = /^\s*([^#:][^:]*?)\s*:(.*)$/.exec(line) ?? [];
    if (key === 'title') return unquoteFrontmatterValue(value.trim()).trim() || undefined;
  }
  return undefined;
}

/** The structured files that have an editor of their own. */
export function structuredFileKind(relativePath: string): 'visual-spec' | 'vudezi-brief' | undefined {
  const name = fileBaseName(relativePath);
  if (name === 'visual-spec.json') return 'visual-spec';
  return name === 'vudezi-brief.json' ? 'vudezi-brief' : undefined;
}

export function fileBaseName(path: string): string {
  return baseNameOf(path) || path;
}
