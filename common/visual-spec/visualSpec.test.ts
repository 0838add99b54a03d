/*
 * Pins how a project's frame, video sizes, built-in styles and prompt context come out of this
 * folder's index. One spec, parsed at module level, feeds the prompt test; the other tests build
 * their own input, so they do not depend on each other's order.
 */
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../project';
import {
  buildProjectContextPrompt,
  formatVisualSpecPrompt,
  getProjectContextFields,
  listBundledStyleCatalog,
  nearestAspectRatio,
  parseVisualSpec,
  resolveProjectAspectRatio,
  resolveVideoSize,
  resolveVideoSizeForDimensions,
  visualSpecGalleryEntrySchema,
} from '.';

/**
 * Parsed while the module loads, so a throw here would fail the file before its first test. The
 * extra key must therefore be tolerated, and the blanks around the notes must be gone by the time
 * the prompt is compared.
 */
const spec = parseVisualSpec({
  version: '1',
  aspectRatio: '9:16',
  style: 'anime',
  promptAnchor: 'Clean lines',
  notes: ' night scenes ',
  revision: 0,
  source: 'wizard',
  updatedAt: 'now',
  unknown: 1,
});

// In the first case an advertisement's general ratio is passed over, so "9:16" still gives the
// default "16:9". "21:9" is not on offer and falls back in the same way.
test.each([
  [{ projectType: 'tvc', aspectRatio: '9:16' }, '16:9'],
  [{ projectType: 'tvc', aspectRatio: '9:16', visualSpecAspectRatio: '1:1' }, '1:1'],
  [{ projectType: 'short-drama' }, '9:16'],
  [{ projectType: 'short-drama', aspectRatio: ' 4:3 ' }, '4:3'],
  [{ projectType: 'science', aspectRatio: '21:9' }, '16:9'],
  [{}, '16:9'],
] as [Partial<ProjectRecord>, string][])('the frame of %j is %s', (project, ratio) => {
  expect(resolveProjectAspectRatio(project)).toBe(ratio);
});

// 480 × 16 / 9 is 853.33, rounded to 853. For 700 by 1300 the short side picks 720p and the shape,
// 0.538, lies nearest to 9:16, 0.5625.
test('video sizes', () => {
  expect(resolveVideoSize('480p', '16:9').size).toBe('853x480');
  expect(resolveVideoSize('720p', '3:4').size).toBe('720x960');
  expect(resolveVideoSizeForDimensions(700, 1300)).toMatchObject({ size: '720x1280', ratio: '9:16' });
  expect(nearestAspectRatio(0, 720)).toBe('16:9');
  expect(() => resolveVideoSize('4k' as never, '1:1')).toThrow('Unknown video size');
});

test('every built-in style makes a valid catalog entry', () => {
  const entries = listBundledStyleCatalog().map((entry) => visualSpecGalleryEntrySchema.parse(entry));
  expect(entries).toHaveLength(13);
  expect(entries.at(-1)).toMatchObject({
    id: '00000000-0000-4000-8000-00000000000d',
    style: 'other',
    sortOrder: 12,
  });
});

// Without a spec the brief states the frame itself. With one, the spec's 9:16 stands and the brief
// loses its ratio line, so the agent never reads two different frames.
test("the project's context names type, frame and mode", () => {
  const texts = {
    autoApproveMode: 'AUTO',
    confirmationMode: 'CONFIRM',
    fileTools: { read: 'r', edit: 'e', write: 'w', list: 'l' },
  };
  const project = { id: 'p1', topic: 'Tea', projectType: 'tvc', tvcSlogan: 'Drink', tvcAspectRatio: '1:1' };
  const context = { projectId: 'p1', ...getProjectContextFields(project as ProjectRecord) };
  const withoutSpec = buildProjectContextPrompt(context, texts);
  expect(withoutSpec).toContain('You are working on: **Tea**');
  expect(withoutSpec).toContain('TVC brief:\n- Aspect ratio: 1:1\n- Slogan: Drink\n\nCONFIRM\n\nCRITICAL');
  expect(withoutSpec).toContain('Workspace tools (r, e, w, l)');

  const withSpec = buildProjectContextPrompt({ ...context, visualSpec: spec, autoApprove: true }, texts);
  expect(withSpec).toContain(`${formatVisualSpecPrompt(spec)}\nTVC brief:\n- Slogan: Drink\n\nAUTO`);
  expect(withSpec).toContain('(aiImage.size `720x1280`; aiVideo 720×1280)');
  expect(withSpec).toContain('\nNotes: night scenes\n');

  const feed = buildProjectContextPrompt({ projectId: 'p1', projectType: 'info-feed' }, texts);
  expect(feed).toContain('Publish platforms: not set — confirm with user before dispatch');
});
