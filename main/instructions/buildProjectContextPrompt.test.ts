/*
 * Pins down the text that opens agent runs. Project records go through getProjectContextFields and
 * then into the full prompt or just the project's description, whose wording, line order and
 * omissions are compared.
 */
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../../common/project';
import { formatVisualSpecPrompt, parseVisualSpec } from '../../common/visualSpec';
import { buildProjectContextPrompt, describeProject, getProjectContextFields } from '.';

/**
 * The spaces around the notes are deliberate input: the prompt is expected to show them trimmed.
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

test("the project's context names type, frame and mode", () => {
  const project = { id: 'p1', topic: 'Tea', projectType: 'tvc', tvcSlogan: 'Drink', tvcAspectRatio: '1:1' };
  const context = { projectId: 'p1', ...getProjectContextFields(project as ProjectRecord) };
  const withoutSpec = buildProjectContextPrompt(context);
  expect(withoutSpec).toContain('You are working on: **Tea**');
  expect(withoutSpec).toContain(
    'TVC brief:\n- Aspect ratio: 1:1\n- Slogan: Drink\n\n## 工具与环节确认模式\n',
  );
  // The names must appear in this order, as the prompt lists them.
  expect(withoutSpec).toContain(
    'Workspace tools (workspace_read_file, workspace_edit_file, workspace_write_file, workspace_list_files)',
  );

  // The same project with a visual spec: the frame now comes from the spec, so the brief loses its
  // ratio of 1:1, and approval switches the mode section.
  const withSpec = buildProjectContextPrompt({ ...context, visualSpec: spec, autoApprove: true });
  expect(withSpec).toContain(
    `${formatVisualSpecPrompt(spec)}\nTVC brief:\n- Slogan: Drink\n\n## 自动批准模式\n`,
  );
  expect(withSpec).toContain('(aiImage.size `720x1280`; aiVideo 720×1280)');
  expect(withSpec).toContain('\nNotes: night scenes\n');

  // An agent with one step gets no mode section at all.
  expect(buildProjectContextPrompt({ ...context, isOneStep: true })).not.toContain('确认模式');

  const feed = buildProjectContextPrompt({ projectId: 'p1', projectType: 'info-feed' });
  expect(feed).toContain('Publish platforms: not set — confirm with user before dispatch');
});

test('everybody hears what the user has set for a drama', () => {
  const sourceMaterial = { kind: 'novel', fileName: 'a.txt', relativePath: 'source/a.txt', charCount: 9 };
  const profile = {
    logline: 'A cook finds a letter',
    episodeDurationSec: 60,
    platform: 'douyin',
    sourceMaterial,
  };
  const project = { id: 'p1', topic: 'Tea', projectType: 'short-drama', shortDramaProfile: profile };
  // Lays the given fields over the drama; the cast allows a record with only the fields that
  // matter here.
  const tell = (fields: object) =>
    describeProject(getProjectContextFields({ ...project, ...fields } as unknown as ProjectRecord)).join(
      '\n',
    );
  // Without a description the logline takes its place, after the platform and source lines.
  expect(tell({})).toMatch(
    /episode: 60s\nPlatform: 抖音\n.*path=`source\/a\.txt`.*\nDescription.*: A cook finds/,
  );
  // The user's own description wins over the logline and ends the text.
  expect(tell({ description: 'Warm' })).toMatch(/: Warm$/);
  // A logline that merely repeats the topic is left out.
  expect(tell({ topic: 'A cook finds a letter' })).not.toContain('Description');
});
