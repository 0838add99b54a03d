/*
 * Checks the context prompt built from a project's fields: with the brief's own frame, then with a
 * visual spec and automatic approval, then for a feed without platforms. The first two prompts
 * share one context, so they differ only through the two fields added for the second.
 */
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../project';
import { formatVisualSpecPrompt, parseVisualSpec } from '../visual-spec';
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
  // The brief's 1:1 line is gone and the slogan follows its heading directly: with a spec, the
  // frame comes from its 9:16, here 720 by 1280.
  expect(withSpec).toContain(`${formatVisualSpecPrompt(spec)}\nTVC brief:\n- Slogan: Drink\n\nAUTO`);
  expect(withSpec).toContain('(aiImage.size `720x1280`; aiVideo 720×1280)');
  // The spec was given " night scenes ", so the spaces around it must be trimmed on the way to the
  // prompt.
  expect(withSpec).toContain('\nNotes: night scenes\n');

  const feed = buildProjectContextPrompt({ projectId: 'p1', projectType: 'info-feed' }, texts);
  expect(feed).toContain('Publish platforms: not set — confirm with user before dispatch');
});
