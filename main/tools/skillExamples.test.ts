/*
 * Runs the JSON examples from the skill texts through the real tools, in a fresh home for each
 * test. The ffmpeg examples work on small media files put in place beforehand; the canvas examples
 * are written as whole graphs, and one of them is then patched.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { PROJECT_TYPES, type ProjectType } from '../../common/project';
import { callTool } from '../../tests/callTool';
import { clip, tone } from '../../tests/doubles';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { createFfmpegTool, createPatchCanvasJsonTool, createWriteCanvasJsonTool } from '.';
import { FFMPEG_ACTIONS } from './ffmpeg/ffmpegInput';

// Agents copy the examples of their skills, so the tools must take each of them as it stands.

const readSkill = (path: string) =>
  readFileSync(join(import.meta.dirname, '../../resources/skills', path), 'utf8');
/**
 * A fence counts only at the start of a line, and a block that is not valid JSON throws and so
 * fails the test.
 */
const jsonBlocks = (text: string) =>
  [...text.matchAll(/^```json\n([\s\S]*?)^```/gm)].map(([, code = '']) => JSON.parse(code));

beforeEach(useFreshHome);

test('every action of the ffmpeg tool', async () => {
  await makeProject();
  // The examples name these files, so a new path in the skill needs its file here too.
  putFile('p1', 'assets/videos/talk.mp4', clip);
  putFile('p1', 'assets/videos/talk.mov', clip);
  putFile('p1', 'assets/subtitles/talk.srt', '1\n00:00:00,000 --> 00:00:02,000\n你好\n');
  for (const name of ['voice.wav', 'music.mp3']) putFile('p1', `assets/audio/${name}`, tone(2));
  const calls = jsonBlocks(readSkill('ffmpeg-skill/references/actions.md'));
  // Exactly one example for each action, in the order of the list; a missing, doubled or moved one
  // fails.
  expect(calls.map(({ action }) => action)).toEqual(FFMPEG_ACTIONS);
  // One after the other, since all calls work in the same project.
  for (const call of calls) {
    const answer = await callTool(createFfmpegTool(), { projectId: 'p1', ...call });
    expect(answer, call.action).toMatchObject({ success: true });
  }
});

/**
 * The canvas tools run as part of a plan, so they get its id.
 */
const planning = { projectId: 'p1', planExecutionId: 'plan-1' };

async function writeCanvasOf(projectType: ProjectType) {
  await makeProject({ projectType });
  const canvas = JSON.parse(readSkill(`react-flow-skill/references/graphs/${projectType}.json`));
  return callTool(createWriteCanvasJsonTool(), canvas, planning);
}

test.each(PROJECT_TYPES)('the canvas of a %s project', async (projectType) => {
  expect(await writeCanvasOf(projectType)).toMatchObject({ success: true });
});

test('a patch of the canvas', async () => {
  // The patch needs a canvas to work on, so its example must fit the general graph.
  await writeCanvasOf('general');
  // Takes the first block that has operations; others in the skill may show something else.
  const patch = jsonBlocks(readSkill('react-flow-skill/SKILL.md')).find(({ operations }) => operations);
  const answer = await callTool(createPatchCanvasJsonTool(), patch, planning);
  expect(answer).toMatchObject({ success: true, errors: [] });
});
