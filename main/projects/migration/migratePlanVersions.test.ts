/*
 * Runs the single-version migration against real files in a fresh home and checks what is left in
 * the workspace, in project.json and in the recovery folder. Crashes are not simulated live: a
 * test lets one run finish, sets the phase in its manifest back, puts some files into a half-done
 * state, writes project.json anew and runs again. The last table calls the Markdown selection
 * directly, without files.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { makeProject, putFile, readText, useFreshHome } from '../../../tests/projects';
import { getAppDir } from '../../folders';
import { migratePlanArtifactsToSingleVersion } from './migratePlanVersions';
import { selectVersionSection } from './selectPlanVersion';

const projectId = 'p1';
/**
 * The two headings differ in level, numbering and trailing words, yet both have to count as
 * version headings. Choosing VERSION_002 keeps "# Tea" from before the first heading and "second"
 * from below its own.
 */
const script = '# Tea\n\n## VERSION_001\n\nfirst\n\n### 2. VERSION_002 — calm\n\nsecond\n';
const chosen = '# Tea\n\nsecond\n';
const run = () => migratePlanArtifactsToSingleVersion(projectId);
const project = () => JSON.parse(readText(projectId, 'project.json'));
/**
 * `scope` is the folder name, not the scope key: "episode:ep-001" is stored under
 * "episode-ep-001", because the colon is replaced.
 */
const recovery = (scope: string) =>
  join(getAppDir(), 'migration-recovery', projectId, 'single-plan-v1', scope);
const manifestOf = (scope: string) =>
  JSON.parse(readFileSync(join(recovery(scope), 'manifest.json'), 'utf8'));

/**
 * With VERSION_002 chosen, g2 is found by part of its label; `a` belongs to it through parentId
 * and `b` through groupId. `old` sits in g1 and goes, and so do e2, which starts at `old`, and e3,
 * which starts at the group itself.
 */
const canvas = {
  nodes: [
    { id: 'g1', type: 'nodeGroup', data: { label: 'VERSION_001' } },
    { id: 'g2', type: 'nodeGroup', data: { label: 'Plan VERSION_002' } },
    { id: 'old', type: 'aiText', parentId: 'g1', data: {} },
    { id: 'a', type: 'aiText', parentId: 'g2', data: { nodeGroup: 'VERSION_002' } },
    { id: 'b', type: 'aiText', groupId: 'g2', data: { prompt: 'p' } },
  ],
  edges: [
    { id: 'e1', source: 'a', target: 'b' },
    { id: 'e2', source: 'old', target: 'b' },
    { id: 'e3', source: 'g2', target: 'b' },
  ],
  viewport: { zoom: 1 },
};

beforeEach(async () => {
  useFreshHome();
  // The padding and the empty entry are deliberate: after trimming and dropping empties one name
  // is left, so this counts as a clear choice of VERSION_002.
  await makeProject({ selectedScriptVersions: [' VERSION_002 ', ''] });
});

test('the chosen version remains, in every scope', async () => {
  await makeProject({ selectedScriptVersions: ['VERSION_002'] }, 1);
  putFile(projectId, 'script.md', script);
  putFile(projectId, 'episodes/ep-001/script.md', script);
  putFile(projectId, 'episodes/ep-001/canvas.json', JSON.stringify(canvas));
  await run();
  expect(readText(projectId, 'script.md')).toBe(chosen);
  expect(readText(projectId, 'episodes/ep-001/script.md')).toBe(chosen);
  // Nodes that had no prompt before may go on without one.
  expect(JSON.parse(readText(projectId, 'episodes/ep-001/canvas.json'))).toEqual({
    nodes: [
      { id: 'a', type: 'aiText', data: {} },
      { id: 'b', type: 'aiText', data: { prompt: 'p' } },
    ],
    edges: [{ id: 'e1', source: 'a', target: 'b' }],
    viewport: { zoom: 1 },
  });
  expect(project()).toMatchObject({ planArtifactSchemaVersion: 1 });
  expect(project()).not.toHaveProperty('selectedScriptVersions');
  // The backup must hold the full old script, since a rollback has nothing else to restore from.
  expect(readFileSync(join(recovery('episode-ep-001'), 'original', 'script.md'), 'utf8')).toBe(script);
  expect(manifestOf('episode-ep-001')).toMatchObject({ scopeKey: 'episode:ep-001', phase: 'committed' });
});

test('a marked project is left alone, one without versions is only marked', async () => {
  putFile(projectId, 'script.md', 'Plain\r\n');
  await run();
  expect(readText(projectId, 'script.md')).toBe('Plain\r\n');
  expect(project().planArtifactSchemaVersion).toBe(1);
  // Versions put back after the marker is set stay there: the second run stops at
  // planArtifactSchemaVersion and never looks at script.md.
  putFile(projectId, 'script.md', script);
  await run();
  expect(readText(projectId, 'script.md')).toBe(script);
});

// The first three choices are refused while the list is read. The fourth is well formed and fails
// later, when script.md turns out to have no such heading, which is still before a file is
// replaced.
test.each([
  [['VERSION_001', 'VERSION_002'], 'Conflicting selectedScriptVersions: VERSION_001, VERSION_002'],
  [['v2'], 'Malformed selectedScriptVersions: expected VERSION_### values'],
  ['VERSION_001', 'Malformed selectedScriptVersions: expected string array'],
  [['VERSION_003'], 'Artifact does not contain selected version VERSION_003'],
])('a project with the choice %j stays as it is', async (selectedScriptVersions, message) => {
  await makeProject({ selectedScriptVersions: selectedScriptVersions as string[] });
  putFile(projectId, 'script.md', script);
  await expect(run()).rejects.toThrow(message);
  expect(readText(projectId, 'script.md')).toBe(script);
  expect(project()).not.toHaveProperty('planArtifactSchemaVersion');
  const report = readFileSync(
    join(getAppDir(), 'migration-reports', projectId, 'single-plan-v1.json'),
    'utf8',
  );
  expect(report).toContain(message);
});

test('a run that a crash cut short is taken back and done again from the old files', async () => {
  putFile(projectId, 'script.md', script);
  putFile(projectId, 'storyboard.md', script);
  await run();
  // As after a crash with one file of two in place.
  const manifest = manifestOf('project');
  // Phase "prepared" with script.md new and storyboard.md old means that one of two staged hashes
  // matches, so the next run must restore both before it selects again.
  writeFileSync(
    join(recovery('project'), 'manifest.json'),
    JSON.stringify({ ...manifest, phase: 'prepared' }),
  );
  putFile(projectId, 'storyboard.md', script);
  // A different choice proves that the second run starts from the restored text: "first" could not
  // be recovered from files already cut down to "second".
  await makeProject({ selectedScriptVersions: ['VERSION_001'] });
  await run();
  expect(readText(projectId, 'script.md')).toBe('# Tea\n\nfirst\n');
  expect(readText(projectId, 'storyboard.md')).toBe('# Tea\n\nfirst\n');
  expect(readFileSync(join(recovery('project'), 'original', 'script.md'), 'utf8')).toBe(script);
});

test('a broken backup stops the way back before it changes anything', async () => {
  putFile(projectId, 'script.md', script);
  await run();
  const manifest = { ...manifestOf('project'), phase: 'prepared' };
  writeFileSync(join(recovery('project'), 'manifest.json'), JSON.stringify(manifest));
  writeFileSync(join(recovery('project'), 'original', 'script.md'), 'damaged');
  // The text must differ from the staged one, or the run would take the installation for complete
  // and never open the backup.
  putFile(projectId, 'script.md', 'half');
  await makeProject();
  await expect(run()).rejects.toThrow('Corrupt backup: script.md');
  expect(readText(projectId, 'script.md')).toBe('half');
});

test('the files of a way back that failed are kept aside', async () => {
  putFile(projectId, 'script.md', script);
  await run();
  const manifest = { ...manifestOf('project'), phase: 'rollback_failed' };
  writeFileSync(join(recovery('project'), 'manifest.json'), JSON.stringify(manifest));
  // script.md is already reduced, so without another file that holds versions the run would skip
  // this scope before it sets the old folder aside.
  putFile(projectId, 'storyboard.md', script);
  await makeProject();
  await run();
  const kept = readdirSync(dirname(recovery('project'))).find((name) => name.includes('.kept-'))!;
  expect(readFileSync(join(dirname(recovery('project')), kept, 'original', 'script.md'), 'utf8')).toBe(
    script,
  );
});

// Text without version headings comes back unchanged, line ending included. A heading with nothing
// after it leaves a single newline, and leading blank lines go while the indentation of the first
// real line stays.
test.each([
  ['no versions\r\n', 'no versions\r\n'],
  ['## VERSION_002', '\n'],
  ['## VERSION_002\n\n  indented\n## VERSION_001\nx', '  indented\n'],
])('the text %j becomes %j', (text, kept) => {
  expect(selectVersionSection(text, 'VERSION_002')).toBe(kept);
});
