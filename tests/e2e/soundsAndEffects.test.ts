/*
 * Drives the program through the bridge of its page, and judges it by what lies in the project
 * folder afterwards: sounds named in the canvas file, and frames cut from a rendered film. Both
 * tests work in the one project that beforeAll creates. What the model says comes from the gateway
 * double, so a reply is laid down there before the message that calls for it.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { FfmpegService } from '../../main/media';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let projectId = '';
const inProject = (path: string) => join(doubles.home, '.tessaloom/projects', projectId, path);

openStudio();
beforeAll(async () => {
  [projectId = ''] = await addProjects(main, 'Harbour');
});

test('a sound that the library has is found, another one is made, each for its node', async () => {
  // The keys become the ids of the nodes, and their order is that of the nodes in the file, on
  // which the checks of stored and files rely.
  const wishes = { found: 'a door slams', made: 'a spaceship lands on the moon' };
  const nodes = Object.entries(wishes).map(([id, prompt]) => ({
    id,
    type: 'aiSfx',
    position: { x: 0, y: 0 },
    data: { label: id, prompt, status: 'idle' },
  }));
  writeFileSync(inProject('canvas.json'), JSON.stringify({ nodes, edges: [] }));
  // The catalog arrives while the program is in use already.
  const search = () => main.evaluate(() => appBridge.sfx.searchCatalog({ prompt: 'door' }));
  // Without this wait the door could be asked for while the catalog still lacks it, and would then
  // not be found.
  await expect.poll(search).toMatchObject({ total: 3 });

  for (const [nodeId, prompt] of Object.entries(wishes)) {
    const wish = { projectId, nodeId, prompt, model: 'sound-1', duration: 1 };
    const answer = await main.evaluate((ask) => appBridge.sfx.generate(ask), wish);
    expect(answer).toMatchObject({ success: true });
  }
  const stored = () =>
    JSON.parse(readFileSync(inProject('canvas.json'), 'utf8')).nodes.map(
      ({ data }: (typeof nodes)[number]) => data,
    );
  await expect.poll(stored).toMatchObject([
    { status: 'done', resultDuration: 1 },
    { status: 'done', resultDuration: 1 },
  ]);
  const files = stored().map(({ resultAudioPath }: { resultAudioPath: string }) =>
    resultAudioPath.replace(`asset://${projectId}/`, 'assets/'),
  );
  // The name tells which way a sound came: the one from the library has sfx- in it, the one that
  // was made carries the id of its node.
  expect(files).toEqual([expect.stringContaining('sfx-'), expect.stringContaining('made.')]);
  // Measured on the file itself, not taken from resultDuration; less than 0.05 seconds off one
  // second passes.
  for (const file of files) expect(await new FfmpegService().getDuration(inProject(file))).toBeCloseTo(1, 1);
  expect(doubles.gateway.seen({ method: 'POST', path: '/v1/video/generations' })).toHaveLength(1);
});

/** A film with captions as the agents write them, their words lit one by one. */
const FILM = `<!doctype html>
<html>
  <head>
    <meta charset="UTF-8" />
    <link rel="stylesheet" href="fonts/font-face.css" />
    <script src="https://cdn.jsdelivr.net/npm/gsap@3.14.2/dist/gsap.min.js"></script>
    <style>
      body { margin: 0; background: #000; }
      .caption-group { position: absolute; inset: auto 0 120px; text-align: center; font: 500 46px "Alibaba PuHuiTi"; color: #fff; }
      .caption-text span { opacity: 0.45; }
    </style>
  </head>
  <body>
    <div id="root" data-composition-id="film" data-start="0" data-duration="3" data-width="640" data-height="360">
      <div id="caption-1" class="caption-group clip" data-start="0.5" data-duration="2" data-track-index="5">
        <div class="caption-text"><span data-at="0.5">阳光</span><span data-at="1">是白的</span></div>
      </div>
      <script>
        const tl = gsap.timeline({ paused: true });
        for (const word of document.querySelectorAll(".caption-text span")) {
          tl.to(word, { opacity: 1, duration: 0.12 }, Number(word.dataset.at));
        }
        window.__timelines = window.__timelines || {};
        window.__timelines["film"] = tl;
      </script>
    </div>
  </body>
</html>
`;

test('an agent puts an effect on a caption, then another one, and the film shows each', async () => {
  writeFileSync(inProject('index.html'), FILM);
  const putEffect = async (packId: string) => {
    const target = { type: 'caption', captionId: 'caption-1' };
    const toolCalls = [{ name: 'apply_effect_pack', arguments: { projectId, packId, target } }];
    doubles.gateway.chat.reply({ tool: 'apply_effect_pack' }, { toolCalls }, { text: '好了。' });
    const message = { projectId, stageId: 'editing', agentId: 'video-editor', message: packId };
    const answer = await main.evaluate((ask) => {
      // Listens before the message goes out, because the question comes while sendMessage is still
      // pending. It stops listening at the first question, or the listener of the first effect
      // would answer again for the second.
      const end = appBridge.chat.onToolApprovalRequest((question) => {
        end();
        void appBridge.chat.respondToApproval({ ...question, approved: true });
      });
      return appBridge.chat.sendMessage(ask);
    }, message);
    expect(answer).toMatchObject({ success: true });
  };
  /** The red, green and blue of the brightest spot at a moment of the film. */
  const brightestAt = async (time: number, name: string) => {
    const picture = join(doubles.home, `${name}.png`);
    await new FfmpegService().extractFrame(inProject('exports/final.mp4'), time, picture);
    // The maxima are taken per channel over the whole frame, and slice drops an alpha channel if
    // there is one. Maxima of 255, 90 and 40 give true, false, false.
    const { channels } = await sharp(picture).stats();
    return channels.slice(0, 3).map(({ max }) => max > 150);
  };
  const render = () => main.evaluate((id) => appBridge.zeravuraru.render({ projectId: id }), projectId);

  await putEffect('stamp');
  expect(await render()).toMatchObject({ success: true });
  // At 1.5 seconds the caption stands (0.5 to 2.5) and its second word is fully lit (1 + 0.12).
  // The page is black and the plain words are white, so red alone has to come from the effect.
  expect(await brightestAt(1.5, 'stamp')).toEqual([true, false, false]);
  await putEffect('neon');
  expect(await render()).toMatchObject({ success: true });
  // Red has to be gone again: the second effect takes the place of the first and is not laid over
  // it.
  expect(await brightestAt(1.5, 'neon')).toEqual([false, true, true]);
});
