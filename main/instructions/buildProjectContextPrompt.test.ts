import { expect, test } from 'vitest';
import type { ProjectRecord } from '../../common/project';
import { formatVisualSpecPrompt, parseVisualSpec } from '../../common/visualSpec';
import { buildProjectContextPrompt, getProjectContextFields } from '.';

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
  expect(withoutSpec).toContain(
    'Workspace tools (workspace_read_file, workspace_edit_file, workspace_write_file, workspace_list_files)',
  );

  const withSpec = buildProjectContextPrompt({ ...context, visualSpec: spec, autoApprove: true });
  expect(withSpec).toContain(
    `${formatVisualSpecPrompt(spec)}\nTVC brief:\n- Slogan: Drink\n\n## 自动批准模式\n`,
  );
  expect(withSpec).toContain('(aiImage.size `720x1280`; aiVideo 720×1280)');
  expect(withSpec).toContain('\nNotes: night scenes\n');

  expect(buildProjectContextPrompt({ ...context, isOneStep: true })).not.toContain('确认模式');

  const feed = buildProjectContextPrompt({ projectId: 'p1', projectType: 'info-feed' });
  expect(feed).toContain('Publish platforms: not set — confirm with user before dispatch');
});
