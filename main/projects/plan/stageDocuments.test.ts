/*
 * Sends requests over the pipeline channels as a window would, then checks both the answers and
 * the files left on disk. The handlers are registered once, while the home folder and project p1
 * are set up before each test. The helpers read and save unwrap the answer, so a refused request
 * shows up as a rejected promise. The cases cover header changes, writes at the same moment,
 * documents found under another name, episodes and bad ids.
 */
import { readdirSync } from 'node:fs';
import { relative } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { type ProjectRecord, placeFields, projectFile, wholeSeries } from '../../../common/project';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { getProjectDir, registerPipelineHandlers } from '..';
import { saveFile } from '../files/changeFiles';

registerPipelineHandlers();
const projectId = 'p1';
const read = (stageId: string) => dataOf(ask('pipeline:getStageDocument', { projectId, stageId }));
const save = (stageId: string, content: string, more = {}) =>
  dataOf(ask('pipeline:saveStageDocument', { projectId, stageId, content, ...more }));

beforeEach(async () => {
  useFreshHome();
  await makeProject();
});

test('saving makes a ready document, marking a stale one, appending leaves that', async () => {
  expect(await read('script')).toBeNull();
  // The old header shows what a replacement does to each field: status failed becomes ready,
  // generatedAt is carried over, and inputHash goes, as it no longer fits the new text.
  putFile(projectId, 'script.md', '---\nstatus: failed\ninputHash: x\ngeneratedAt: then\n---\nold');
  await save('script', '\n# New\n', { coverImage: 'C:\\new "one".png' });
  const saved = await read('script');
  expect(saved).toMatchObject({ content: '# New', frontmatter: { status: 'ready', generatedAt: 'then' } });
  expect(saved?.frontmatter).toMatchObject({ source: 'manual-approved', coverImage: 'C:\\new "one".png' });
  expect(saved?.frontmatter).not.toHaveProperty('inputHash');

  const marked = await dataOf(ask('pipeline:markDownstreamStale', { projectId, fromStageId: 'research' }));
  expect(marked.markedStale.slice(0, 2)).toEqual(['script', 'storyboard']);
  // Script was marked stale just before, so this shows that an append changes source and text but
  // not the status or the cover.
  await save('script', 'more', { mode: 'append', source: 'manual-edited' });
  expect(await read('script')).toMatchObject({
    content: '# New\n\nmore',
    frontmatter: { status: 'stale', source: 'manual-edited', coverImage: 'C:\\new "one".png' },
  });
  // Storyboard was among the stages to mark but had no document, and marking must not create one.
  // Nor may saving leave other files beside the document.
  expect(readdirSync(getProjectDir(projectId)).sort()).toEqual(['project.json', 'script.md']);
});

test('appends at the same moment all arrive', async () => {
  await save('research', 'start');
  // An append reads the whole document and writes it back. Without the lock on the file, two could
  // start from the same text and one would be lost. The order of arrival is not fixed, hence the
  // sorting.
  await Promise.all(['a', 'b', 'c'].map((text) => save('research', text, { mode: 'append' })));
  expect((await read('research'))?.content.split('\n\n').sort()).toEqual(['a', 'b', 'c', 'start']);
});

test('a mark does not undo what an editor saves meanwhile', async () => {
  await save('script', 'old');
  const mark = dataOf(ask('pipeline:markStageStale', { projectId, stageId: 'script' }));
  // The mark writes the text back along with the header. Had it read "old" before the editor's
  // save and written after it, the edit would be gone; the shared lock makes either order end in
  // "edited".
  await Promise.all([mark, saveFile({ ...projectFile(projectId, 'script.md'), content: 'edited' })]);
  expect((await read('script'))?.content).toBe('edited');
});

test('marks, appends and new texts keep what else a header holds', async () => {
  putFile(
    projectId,
    'topic.md',
    '---\nstage: topic\nstatus: ready\ntvcSlogan: 007\npublishPlatform: [a, b]\n---\nTea',
  );
  await dataOf(ask('pipeline:markStageStale', { projectId, stageId: 'topic' }));
  await save('topic', 'now', { mode: 'append' });
  // Unknown keys must come back letter for letter: 007 read as a number would return as 7. Changed
  // keys keep their place, and new ones are added at the end.
  expect(readText(projectId, 'topic.md')).toMatch(
    /^---\nstage: topic\nstatus: stale\ntvcSlogan: 007\npublishPlatform: \[a, b\]\nupdatedAt: ".*"\nsource: manual-approved\n---\n\nTea\n\nnow\n$/,
  );
  await save('topic', 'Coffee');
  // A full replacement makes the status ready again, but the keys it does not know stay.
  expect(readText(projectId, 'topic.md')).toMatch(
    /status: ready\ntvcSlogan: 007\npublishPlatform: \[a, b\]\n/,
  );
});

test("a slide deck's storyboard is found until there is one", async () => {
  putFile(projectId, 'ppt-pdf.md', '---\nstage: ppt-pdf\n---\n\nslides');
  // The answer names the stage that was asked for, although the header in the file says ppt-pdf.
  expect(await read('storyboard')).toMatchObject({ content: 'slides', frontmatter: { stage: 'storyboard' } });
  await save('storyboard', 'shots');
  expect((await read('storyboard'))?.content).toBe('shots');
  // Listing goes by file name, so both documents appear, even though reading storyboard now finds
  // only its own.
  const listed = await dataOf(ask('pipeline:listStageDocuments', placeFields(wholeSeries(projectId))));
  expect(listed.map(({ stageId, contentPreview }) => `${stageId}: ${contentPreview}`).sort()).toEqual([
    'ppt-pdf: slides',
    'storyboard: shots',
  ]);
});

test('an article goes out as it is until there is a publishing copy, which takes nothing from it', async () => {
  putFile(projectId, 'article.md', '# Cats\n\nSun');
  expect(await read('publish')).toMatchObject({ content: '# Cats\n\nSun' });
  // There is no publish.md yet, so an editor's save goes to the file he was shown, article.md. The
  // next save, with a cover and no text, counts as an editor's too.
  await save('publish', '# Cats\n\nLight', { source: 'manual-edited' });
  await dataOf(ask('pipeline:saveStageDocument', { projectId, stageId: 'publish', coverImage: 'cat.png' }));
  const article = readText(projectId, 'article.md');
  expect(article).toMatch(/coverImage: cat\.png[\s\S]*# Cats\n\nLight/);

  // Written by an agent, not by who has read the article.
  await save('publish', 'Read this');
  // Without a source the save counts as manual-approved and goes to publish.md, so the article
  // must be the same to the letter.
  expect(readText(projectId, 'article.md')).toBe(article);
  expect(await read('publish')).toMatchObject({ content: 'Read this' });
});

test('an article project publishes its article, whatever else is written for it', async () => {
  await makeProject({ pipelineKind: 'article' });
  // As long as there is no article, publish.md is written and read even in an article project.
  await save('publish', 'Tags: cats');
  expect(await read('publish')).toMatchObject({ content: 'Tags: cats' });
  putFile(projectId, 'article.md', '# Cats');
  // Here the article wins over an existing publish.md, the reverse of the test before.
  expect(await read('publish')).toMatchObject({ content: '# Cats' });
  // This text would land in publish.md, where reading no longer looks, so the save is refused.
  // With manual-edited as its source, the next one goes to article.md.
  await expect(save('publish', 'Read this')).rejects.toThrow('article.md');
  await save('publish', '# Cats and dogs', { source: 'manual-edited' });
  expect(await read('article')).toMatchObject({ content: '# Cats and dogs' });
  expect(readText(projectId, 'publish.md')).toContain('Tags: cats');
});

test('an episode has documents of its own beside those of the series', async () => {
  const episodes = ['ep-001', 'ep-002'].map((id) => ({ id, title: id, workspacePath: `episodes/${id}` }));
  await makeProject({ seriesMode: 'multi', episodes } as Partial<ProjectRecord>);
  putFile(projectId, 'research.md', 'sea');
  // It ends in .md like the others, so only its leading dot keeps it out of the lists.
  putFile(projectId, '._research.md', '\0');
  // A script at the root of a series belongs to no episode: it is listed only when none is named,
  // and an episode's save must leave it alone.
  putFile(projectId, 'script.md', 'of no episode');
  putFile(projectId, 'episodes/ep-001/script.md', '# ep-001\n\nAct one');
  putFile(projectId, 'episodes/ep-002/script.md', '# ep-002\n\n');
  const listed = async (episodeId?: string) => {
    const documents = await dataOf(ask('pipeline:listStageDocuments', { projectId, episodeId }));
    return documents.map(({ path }) => relative(getProjectDir(projectId), path)).sort();
  };
  expect(await listed()).toEqual(['research.md', 'script.md']);
  expect(await listed('ep-001')).toEqual(['episodes/ep-001/script.md', 'research.md']);
  expect(await listed('ep-002')).toEqual(['research.md']);

  await save('script', 'Act two', { episodeId: 'ep-002' });
  // Research is shared by the series, so it is saved at the root in spite of the episode named.
  await save('research', 'sky', { episodeId: 'ep-002' });
  expect(readText(projectId, 'episodes/ep-002/script.md')).toContain('Act two');
  expect(readText(projectId, 'research.md')).toContain('sky');
  expect(readText(projectId, 'script.md')).toBe('of no episode');
  // An unknown episode is refused; the save does not fall back to the root.
  await expect(save('script', '', { episodeId: 'ep-009' })).rejects.toThrow('invalidEpisodeRoute');
});

test('a stage id is one name', async () => {
  // This id would lead out of the project and fails as a path. The next, a/b, would stay inside
  // and is stopped by the check that a stage id is a single name.
  await expect(read('../p2/script')).rejects.toThrow('Path traversal detected');
  await expect(save('a/b', '')).rejects.toThrow('Invalid stage id');
  await expect(save('script', '', { projectId: 'gone' })).rejects.toThrow('找不到该项目的文件夹');
  expect(readText(projectId, 'project.json')).toContain('"p1"');
});

test('the old pipeline says so', async () => {
  expect(await ask('pipeline:start')).toEqual({ success: false, error: 'Pipeline removed - use workflows' });
  expect(await dataOf(ask('pipeline:getStatus'))).toMatchObject({ status: 'idle' });
});
