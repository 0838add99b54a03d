/*
 * Checks the life of visual-spec.json: how it is first made, patched, refused and replaced, and
 * what follows from it in project.json and topic.md. Some tests go through the IPC handlers, as a
 * window would, and others call the store directly; both end in the same files. Every test starts
 * with a fresh home and an `info-feed` project without a spec, so the first read or patch is also
 * what creates the file.
 */
import { beforeEach, expect, test } from 'vitest';
import type { VudeziBrief } from '../../../common/breakdown';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import {
  importFromVudeziBrief,
  patchVisualSpec,
  readProjectById,
  readProjectTypeAndAspectRatio,
  readVisualSpec,
  registerVisualSpecHandlers,
  resolvePlanArtifactPath,
  seedVisualSpec,
} from '..';

// Once is enough: the handlers hold no project, and only the home is renewed before each test.
registerVisualSpecHandlers();
const projectId = 'p1';
/**
 * Sends no source, which is why the specs patched this way have the source `user`.
 */
const patch = (values: object) => dataOf(ask('visual-spec:patch', { projectId, patch: values }));

beforeEach(async () => {
  useFreshHome();
  await makeProject({ projectType: 'info-feed' });
});

test('a project without a spec gets one by its type', async () => {
  const spec = await dataOf(ask('visual-spec:read', { projectId }));
  expect(spec).toMatchObject({
    aspectRatio: '9:16',
    style: 'photorealistic',
    revision: 0,
    source: 'default',
  });
  expect(spec.promptAnchor).toMatch(/^Vertical short-form/);
  expect(JSON.parse(readText(projectId, 'visual-spec.json'))).toEqual(spec);
  // The seed asks for 1:1, but the stored 9:16 wins: a seed counts only while there is no file.
  expect(await seedVisualSpec(projectId, { aspectRatio: '1:1' })).toEqual(spec);
  await expect(readVisualSpec('gone')).rejects.toThrow(
    'visual-spec.json missing and project not found: gone',
  );
});

test('an advertisement starts with its tone', async () => {
  // The project has two frames, and for this type `tvcAspectRatio` is the one that counts. The
  // seed names none, which would otherwise come first.
  await makeProject({ id: 'ad', projectType: 'tvc', aspectRatio: '9:16', tvcAspectRatio: '1:1' });
  const seed = { projectType: 'tvc', tvcTone: 'retro-nostalgic' };
  expect(await seedVisualSpec('ad', seed)).toMatchObject({
    style: 'mixed-media',
    source: 'tvc-tone',
    aspectRatio: '1:1',
  });
});

test('the anchor follows the style unless it is given', async () => {
  // This style is the one the project has already, so the patch raises the revision without
  // choosing a new anchor.
  expect(await patch({ style: 'photorealistic', notes: 'n' })).toMatchObject({
    revision: 1,
    source: 'user',
    notes: 'n',
  });
  expect((await patch({ style: 'anime' })).promptAnchor).toMatch(/^Modern anime/);
  expect((await patch({ style: 'noir', promptAnchor: 'mine' })).promptAnchor).toBe('mine');
});

test('a wrong patch changes nothing', async () => {
  // Makes the file exist, so that there is a text to compare with after the refused patches.
  await readVisualSpec(projectId);
  const before = readText(projectId, 'visual-spec.json');
  await expect(patch({ revision: 5 })).rejects.toThrow('patch_visual_spec: disallowed keys: revision');
  await expect(patch({})).rejects.toThrow('patch_visual_spec: empty patch');
  // The key is allowed, so this one gets as far as the check of the whole spec, which comes just
  // before writing.
  await expect(patch({ aspectRatio: '21:9' })).rejects.toThrow();
  expect(readText(projectId, 'visual-spec.json')).toBe(before);
  putFile(projectId, 'visual-spec.json', '{');
  // A broken file must raise an error. Were it taken for a missing one, a fresh spec would replace
  // what the user had.
  await expect(patch({ notes: 'n' })).rejects.toThrow('JSON');
});

test('patches at the same moment all count', async () => {
  // Each patch has a key of its own, so the result is the same in whatever order they run. If two
  // read the same revision, one change would be lost and the count would end below 3.
  const values = [{ notes: 'n' }, { aspectRatio: '4:3' }, { promptAnchor: 'a' }];
  await Promise.all(values.map(patch));
  expect(await readVisualSpec(projectId)).toMatchObject({ revision: 3, ...Object.assign({}, ...values) });
});

test('a breakdown brings its own look', async () => {
  await patch({ aspectRatio: '16:9' });
  const brief = { source: { aspectRatio: '9:16' } } as VudeziBrief;
  // Revision 0 shows that the spec was replaced, not patched: the patch before had raised it to 1.
  expect(await importFromVudeziBrief(projectId, brief)).toMatchObject({ aspectRatio: '9:16', revision: 0 });
  const visual = { style: 'noir', promptAnchor: 'dark' } as const;
  expect(await importFromVudeziBrief(projectId, { ...brief, visual })).toMatchObject({
    ...visual,
    source: 'vudezi',
  });
});

test('facts for the checks of plan files', async () => {
  expect(await readProjectTypeAndAspectRatio(projectId)).toEqual({
    projectType: 'info-feed',
    aspectRatio: '9:16',
  });
  // With the spec unreadable, the frame comes from the project's record instead of an error.
  putFile(projectId, 'visual-spec.json', '{');
  expect(await readProjectTypeAndAspectRatio(projectId)).toMatchObject({ aspectRatio: '9:16' });
  expect(await readProjectTypeAndAspectRatio('gone')).toEqual({});
});

test("a series keeps an episode's plan files in its folder", async () => {
  await makeProject({ id: 'series', activeEpisodeId: 'ep-002' }, 2);
  const locate = async (name: string, episodeIdHint?: string) =>
    (await resolvePlanArtifactPath('series', name, { episodeIdHint })).relativePath;
  expect(await locate('research.md')).toBe('research.md');
  // An unknown episode falls back to the active one, while a known one, as in the next line, goes
  // before it.
  expect(await locate('script.md', 'ep-999')).toBe('episodes/ep-002/script.md');
  expect(await locate('canvas.json', 'ep-001')).toBe('episodes/ep-001/canvas.json');
  expect((await resolvePlanArtifactPath(projectId, 'script.md')).relativePath).toBe('script.md');
});

test('the brief names the frame that was chosen since', async () => {
  await makeProject({ projectType: 'tvc', tvcAspectRatio: '16:9' });
  putFile('p1', 'topic.md', '---\nstage: topic\ntvcAspectRatio: "16:9"\ntvcSlogan: Tea\n---\n\nA cup.\n');
  // This patch first seeds the spec with the project's 16:9, so 9:16 is a real change, and only
  // that rewrites the brief.
  await patchVisualSpec('p1', { aspectRatio: '9:16' }, { source: 'user' });
  expect(await readProjectById('p1')).toMatchObject({ tvcAspectRatio: '9:16' });
  expect(readText('p1', 'topic.md')).toBe(
    '---\nstage: topic\ntvcAspectRatio: "9:16"\ntvcSlogan: Tea\n---\n\nA cup.\n',
  );
  // What the user asks for there himself waits for who reads it.
  const wish = '---\nstage: topic\ntvcAspectRatio: "1:1"\n---\n\nA cup.\n';
  putFile('p1', 'topic.md', wish);
  // The frame stays 9:16 here, so the 1:1 in the brief is left alone although it differs from the
  // spec.
  await patchVisualSpec('p1', { notes: 'Rain' }, { source: 'agent' });
  expect(readText('p1', 'topic.md')).toBe(wish);
});
