/*
 * Puts uploads of several kinds into a project and checks how describePictures sorts, filters and
 * counts them. The files are mostly placeholders, since names and folders decide the grouping;
 * only the recording is real sound, because its length is measured. The task queue is replaced in
 * one test to pass a file off as generated.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { runFfmpeg } from '../../media';
import { getProjectDir } from '../../projects';
import { taskQueueService } from '../../tasks';
import { describePictures } from './describePictures';

test('agents know the product from a logo, a mood board, footage and a recording', async () => {
  useFreshHome();
  const { id } = await makeProject();
  expect(await describePictures(id)).toBeUndefined();
  const pictures = ['商品主图1.jpg', '品牌Logo.png', 'TVC风格参考1.jpg'];
  for (const name of pictures) putFile(id, `assets/images/${name}`);
  for (const name of ['倒茶.mp4', 'TVC风格参考2.mp4']) putFile(id, `assets/videos/${name}`);
  putFile(id, 'assets/audio/口播.mp3');
  const lines = (await describePictures(id))!.split('\n');
  // Remarks in brackets and addresses are cut away, so only titles, names and their order are
  // compared. The style film 风格参考2 must be missing from every line.
  expect(lines.map((line) => line.replaceAll(/（.*?）| asset:\/\/[^；]+/g, ''))).toEqual([
    '用户上传的图片：商品主图1.jpg；品牌Logo.png',
    '用户上传的风格参考：TVC风格参考1.jpg',
    '用户上传的视频：倒茶.mp4',
    '用户上传的声音：口播.mp3',
  ]);
});

test('what the program has made is not taken for an upload when its node is gone', async () => {
  useFreshHome();
  const { id } = await makeProject();
  for (const name of ['S01-video.mp4', '倒茶.mp4']) putFile(id, `assets/videos/${name}`);
  const job = { args: { projectId: id }, result: { paths: [`asset://${id}/videos/S01-video.mp4`] } };
  const queue = vi.spyOn(taskQueueService, 'getQueue').mockReturnValue([job] as never);
  // Restores the queue even when the expectation below fails, so that the next test gets the real
  // one.
  onTestFinished(() => queue.mockRestore());
  // The name must follow the title directly and no "；" may come after it, so it is the only video
  // listed.
  expect(await describePictures(id)).toMatch(/：倒茶\.mp4 [^；]+$/);
});

test('a plan can fit a recording whose length is told, and nobody takes the newest pictures for all', async () => {
  useFreshHome();
  const { id } = await makeProject();
  const voice = join(getProjectDir(id), 'assets/audio/voice.wav');
  putFile(id, 'assets/audio/voice.wav');
  // The file put there before makes sure that the folder exists, and -y lets ffmpeg write over it.
  await runFfmpeg(['-y', '-f', 'lavfi', '-i', 'sine=duration=2.3', voice]);
  // Two more than the 20 that a line names, so the line has to end with the total and the folder
  // of the rest.
  for (let number = 1; number <= 22; number++) putFile(id, `assets/images/beach ${number}.jpg`);
  const told = await describePictures(id);
  expect(told).toMatch(/voice\.wav \S+（2\.3 秒）$/);
  expect(told).toMatch(/beach.*……共 22 个，其余在 assets\/images$/m);
});
