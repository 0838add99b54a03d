/*
 * Checks through validatePlanArtifactOnDisk that a prompt file without entries passes just when no
 * shot of the storyboard needs a prompt.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { getProjectDir, noteAgentFile, validatePlanArtifactOnDisk } from '..';

test.each([
  ['Graphic', '折线图', true],
  ['Graphic / 图形', '用户照片原样入镜', true],
  ['Graphic / B-roll', '折线图', false],
  ['A-roll', '她看向海面', false],
  ['B-roll', '倒茶.mp4 的前三秒', true],
  ['B-roll', '讲座片段 clip.mp4', true],
  ['B-roll', '参考 杯子.jpg', false],
])('a plan without prompts is good when its last shot is %s: %s', async (shotType, action, isGood) => {
  useFreshHome();
  const { id } = await makeProject();
  const clip = 'assets/videos/clip.mp4';
  for (const path of [clip, 'assets/videos/倒茶.mp4', 'assets/images/杯子.jpg']) putFile(id, path);
  await noteAgentFile(id, join(getProjectDir(id), clip));
  const head = '| Shot ID | Shot Type | Visual Action |\n| --- | --- | --- |';
  // The first shot is a graphic, which needs no prompt, so the verdict hangs on the second alone.
  putFile(id, 'storyboard.md', `${head}\n| S01 | Graphic | 标题 |\n| S02 | ${shotType} | ${action} |\n`);
  // Has no aiImage or aiVideo entry, so it can pass only where none is needed.
  putFile(id, 'assets-prompts.md', '不需要 AI 画面。');
  expect((await validatePlanArtifactOnDisk(id, 'promptMaster')).ok).toBe(isGood);
});
