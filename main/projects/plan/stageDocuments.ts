import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { StageDocumentEntry } from '../../../bridge';
import {
  changeStageDocument,
  composeStageDocument,
  parseStageDocument,
  type StageDocument,
  type StageDocumentHeader,
  stageDocumentFileName,
  stripMdExtension,
} from '../../../common/pipeline';
import { ARTICLE_STEP } from '../../../common/workflow';
import { readTextIfThere, withKeyedLock, writeFileAtomic } from '../../../platform/files';
import { translateMain } from '../../requests';
import { assertSafePathSegment } from '../record/projectPaths';
import { assertFolder } from '../record/projectRecord';
import { readInWorkspace } from '../record/readInWorkspace';
import { readJsonRecord } from '../record/readJsonRecord';

/** Slide-deck projects keep their storyboard here. */
const SLIDE_DECK_STORYBOARD = 'ppt-pdf.md';

const ARTICLE = stageDocumentFileName(ARTICLE_STEP);

const ownNameOf = (stageId: string) => stageDocumentFileName(assertSafePathSegment(stageId, 'stage id'));

/**
 * The file in which a stage's document is found. An article goes out itself; in projects of films, until there is a
 * publishing copy.
 */
async function findName(folder: string, stageId: string): Promise<string> {
  const name = ownNameOf(stageId);
  if (stageId !== 'publish') return name;
  if (existsSync(join(folder, name)) && !(await isOfArticle(folder))) return name;
  return existsSync(join(folder, ARTICLE)) ? ARTICLE : name;
}

async function isOfArticle(folder: string): Promise<boolean> {
  const project = await readJsonRecord(join(folder, 'project.json')).catch(() => undefined);
  return project?.pipelineKind === 'article';
}

/** The document of a stage in a project's or an episode's folder; null when it cannot be read. */
export async function readStageDocument(
  folder: string,
  stageId: string,
  name?: string,
): Promise<StageDocument | null> {
  const document = await readDocument(folder, name ?? (await findName(folder, stageId)));
  if (document || stageId !== 'storyboard') return document;
  const slides = await readDocument(folder, SLIDE_DECK_STORYBOARD);
  return slides && { ...slides, frontmatter: { ...slides.frontmatter, stage: 'storyboard' } };
}

async function readDocument(folder: string, name: string): Promise<StageDocument | null> {
  const text = await readInWorkspace(folder, name).catch(() => undefined);
  return text === undefined ? null : parseStageDocument(text);
}

export function writeStageDocument(
  folder: string,
  stageId: string,
  header: object,
  body: string,
): Promise<void> {
  return writeDocument(folder, ownNameOf(stageId), composeStageDocument(header, body));
}

async function writeDocument(folder: string, name: string, text: string): Promise<void> {
  await assertFolder(folder);
  await writeFileAtomic(join(folder, name), text);
}

export interface StageDocumentSave {
  stageId: string;
  /** Without it the text stays. */
  content?: string;
  mode?: string;
  source?: string;
  /** Without it the document keeps its cover; an empty one takes it away. */
  coverImage?: string;
}

// The editors save under the same lock: what they write between our reading and our writing must not be lost.

/**
 * Replaces the document, or appends to it and leaves its status as it was. What a new text makes untrue goes from the
 * header; the brief that topic.md holds there stays.
 */
export async function saveStageDocument(folder: string, save: StageDocumentSave): Promise<void> {
  const { stageId, coverImage, source = 'manual-approved' } = save;
  // An editor has read what he saves. A text from elsewhere must not take the place of an article.
  const isOfEditor = save.content === undefined || source === 'manual-edited';
  const found = await findName(folder, stageId);
  const name = isOfEditor ? found : ownNameOf(stageId);
  // Nobody would see it there.
  if (name !== found && (await isOfArticle(folder)))
    throw new Error(translateMain('publishing.articleGoesOut'));
  return withKeyedLock(join(folder, name), async () => {
    const updatedAt = new Date().toISOString();
    const existing = await readStageDocument(folder, stageId, name);
    const content = save.content ?? existing?.content ?? '';
    if (save.mode === 'append' && existing && save.content !== undefined) {
      const changes = { stage: stageOf(existing, stageId), source, updatedAt };
      const text = changeStageDocument(existing, changes, `${existing.content}\n\n${content}`);
      return writeDocument(folder, name, text);
    }
    const header: StageDocumentHeader = {
      stage: stageId,
      status: 'ready',
      source,
      updatedAt,
      generatedAt: existing?.frontmatter.generatedAt,
      inputHash: undefined,
      outputHash: undefined,
      downstreamPolicy: undefined,
      affects: undefined,
      coverImage: (coverImage ?? existing?.frontmatter.coverImage) || undefined,
    };
    const text = existing
      ? changeStageDocument(existing, header, content)
      : composeStageDocument(header, content);
    return writeDocument(folder, name, text);
  });
}

/** Does nothing for a stage without a document. */
export async function markStageStale(folder: string, stageId: string): Promise<void> {
  const name = ownNameOf(stageId);
  return withKeyedLock(join(folder, name), async () => {
    const document = await readStageDocument(folder, stageId, name);
    if (!document) return;
    const stage = stageOf(document, stageId);
    const changes = { stage, status: 'stale', updatedAt: new Date().toISOString() } as const;
    await writeDocument(folder, name, changeStageDocument(document, changes));
  });
}

/** An agent has found that a document fits the earlier ones as they stand. */
export async function takeStaleMark(file: string): Promise<void> {
  await withKeyedLock(file, async () => {
    const text = (await readTextIfThere(file)) ?? '';
    const document = parseStageDocument(text);
    if (document.frontmatter.status !== 'stale') return;
    await writeFileAtomic(file, changeStageDocument(document, { status: 'ready' }));
  });
}

function stageOf({ frontmatter }: StageDocument, stageId: string): string {
  return frontmatter.stage === 'unknown' ? stageId : frontmatter.stage;
}

export async function listStageDocuments(folder: string): Promise<StageDocumentEntry[]> {
  const names = await readdir(folder).catch(() => []);
  const entries = names
    // Not the "._script.md" either that macOS lays beside "script.md" on many a disk.
    .filter((name) => name.endsWith('.md') && !name.startsWith('.'))
    .map(async (name): Promise<StageDocumentEntry[]> => {
      const document = await readDocument(folder, name);
      if (!document) return [];
      const { status, source, updatedAt } = document.frontmatter;
      const stageId = stripMdExtension(name);
      const contentPreview = document.content.slice(0, 200);
      const path = join(folder, name);
      return [{ stageId, stageName: stageId, status, source, updatedAt, contentPreview, path }];
    });
  return (await Promise.all(entries)).flat();
}
