/*
 * Checks the export of a canvas's media in two stages. The first tests call the planner directly
 * and compare the paths it gives out. The later ones send a request through the registered
 * handler, then read the answer, the progress events and the archive on disk. Those share one home
 * directory and project, filled once before the tests, and add files of their own to it.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { beforeAll, expect, test, vi } from 'vitest';
import type { AssetExportProgress, AssetExportRequest } from '../../../bridge';
import { ipc } from '../../../platform/desktop';
import { makeWindow } from '../../../tests/askAsWindow';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { planAssetExport } from './planAssetExport';
import { registerCanvasExportHandlers } from './registerCanvasExportHandlers';

const urls = (...names: string[]) => ({ urls: names.map((name) => `asset://p1/images/${name}`) });
/**
 * A group carries a medium too, which the expected paths lack: groups give folders, not files.
 */
const group = (id: string, label: string, parentId?: string) => ({
  id,
  type: 'nodeGroup',
  parentId,
  data: { label, ...urls('of-a-group.png') },
});
const node = (id: string, label: string, parentId: string | undefined, ...names: string[]) => ({
  id,
  type: 'aiImage',
  parentId,
  data: { label, ...urls(...names) },
});

test('files lie in a folder for each group, under names that every system takes, none over another', () => {
  // The ring is its own parent, so a walk up the groups has to stop at one it has already met.
  const nodes = [
    group('act', 'Act 1'),
    group('scenes', 'Scenes', 'act'),
    group('up', '..'),
    { ...group('ring', 'Ring', 'ring'), parentId: 'ring' },
    node('1', 'a/b', 'scenes', '1.png', '2.png'),
    node('2', 'A/B', 'scenes', '1.png', '2.png'),
    node('3', ' ', undefined, 'plain', 'my%20pic.jpeg?v=1'),
    node('4', 'x', 'up', '.env'),
    node('5', '海'.repeat(500), 'ring', '1.png'),
    group('end', 'The end...'),
    node('6', 'Aux', 'end', '1.png'),
  ];
  const paths = planAssetExport(nodes, ' My: files ').map(({ zipPath }) => zipPath);
  // "A/B" differs from "a/b" by case alone, which some file systems ignore, hence the added "_2".
  // A blank label falls back to the node's id, a node outside any group goes under the title, and
  // a name without an extension gets ".bin". The long label is cut to 73 signs, 219 bytes in
  // UTF-8. "Aux" is a reserved device name on Windows.
  expect(paths).toEqual([
    'Act 1/Scenes/a_b_1.png',
    'Act 1/Scenes/a_b_2.png',
    'Act 1/Scenes/A_B_1_2.png',
    'Act 1/Scenes/A_B_2_2.png',
    'My_ files/3_1.bin',
    'My_ files/3_2.jpeg',
    '_/x.bin',
    `Ring/${'海'.repeat(73)}.png`,
    'The end/Aux_.png',
  ]);
});

test('each medium comes under the name of the node that shows it, once; what nobody shows comes as before', () => {
  const url = (name: string) => `asset://p1/images/${name}.png`;
  const nodes = [
    { id: 'ruth', type: 'aiImage', data: { label: 'Ruth', resultImageUrl: url('ruth') } },
    {
      id: 'page',
      type: 'aiImage',
      data: {
        ...{ label: 'Page 1', resultImageUrl: url('page'), sourceImageUrls: [url('ruth'), url('photo')] },
        madeFrom: { pictures: [`${url('ruth')}#job`, url('gone')] },
      },
    },
    { id: 'film', type: 'aiVideo', data: { label: 'Film', sourceImageUrls: [url('page')] } },
  ];
  // Ruth's picture stays with her own node although the page uses it as a source. The photo has no
  // node of its own, so it comes second under the page. What is named in "madeFrom" alone is not
  // exported, and the film adds nothing new.
  expect(planAssetExport(nodes).map(({ assetUrl, zipPath }) => [assetUrl, zipPath])).toEqual([
    [url('ruth'), 'Ungrouped/Ruth.png'],
    [url('page'), 'Ungrouped/Page 1_1.png'],
    [url('photo'), 'Ungrouped/Page 1_2.png'],
  ]);
});

let home: string;
beforeAll(async () => {
  home = useFreshHome();
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  registerCanvasExportHandlers();
  await makeProject();
  putFile('p1', 'assets/images/a.png', 'picture');
  putFile('p1', 'assets/images/empty.png', '');
});

/**
 * Sends the request as a window would and collects the progress it hears; fields in "more" replace
 * the defaults.
 */
async function exportAssets(more: Partial<AssetExportRequest>) {
  const heard: AssetExportProgress[] = [];
  const window = makeWindow((_, progress) => heard.push(progress as AssetExportProgress));
  const request = { projectId: 'p1', projectTitle: 'A: trip', outputDirectory: join(home, 'out'), ...more };
  return { answer: await ipc.invoke(window, 'canvas:exportAssets', request), heard };
}

test('an archive takes the place of the last one, without files that are gone or of other projects', async () => {
  // This file does exist, so the node that points to it is skipped for belonging to another
  // project, not for being absent.
  putFile('p2', 'assets/images/a.png', 'private');
  const nodes = [
    node('1', 'Sea', undefined, 'a.png', 'gone.png', 'empty.png'),
    { ...node('2', 'Other', undefined), data: { url: 'asset://p2/images/a.png' } },
  ];
  const zipPath = join(home, 'out', 'A_ trip_assets.zip');
  // The first export creates the output directory, without which the next line could not write its
  // file there.
  await exportAssets({ nodes });
  writeFileSync(zipPath, 'old');
  const { answer, heard } = await exportAssets({ nodes });
  // The empty picture counts as exported; the two skipped are the one that is gone and the one of
  // project p2.
  expect(answer).toEqual({ success: true, zipPath, exportedCount: 2, skippedCount: 2 });
  // Skipped files move the progress on as well, so it reaches 4 with two files exported.
  expect(heard.map(({ phase, current }) => `${phase} ${current}`)).toEqual([
    'preparing 0',
    'copying 1',
    'copying 2',
    'copying 3',
    'copying 4',
    'done 4',
  ]);
  const files = Object.entries(unzipSync(readFileSync(zipPath)));
  // Numbers come from the plan: "Sea_3" keeps its 3 though the second file is missing.
  expect(files.map(([name, bytes]) => [name, strFromU8(bytes)])).toEqual([
    ['Ungrouped/Sea_1.png', 'picture'],
    ['Ungrouped/Sea_3.png', ''],
  ]);
});

// The first case has no media to plan at all, the second plans one whose file does not exist.
test.each([
  ['NO_ASSETS', []],
  ['NO_EXPORTABLE_ASSETS', ['gone.png']],
])('an export without files says %s and leaves nothing behind', async (error, names) => {
  const outputDirectory = join(home, error);
  const { answer, heard } = await exportAssets({
    outputDirectory,
    nodes: [node('1', 'Sea', undefined, ...names)],
  });
  expect(answer).toEqual({ success: false, error });
  expect(heard.at(-1)).toMatchObject({ phase: 'error', message: error });
  // The output directory itself may remain, but nothing inside it.
  expect(
    readdirSync(home, { recursive: true }).filter((name) => String(name).startsWith(`${error}/`)),
  ).toEqual([]);
});

test('a JPEG that is stored as a PNG leaves the project under its true name, over no other', async () => {
  // These four bytes open a JPEG file, whatever the name says.
  writeFileSync(putFile('p1', 'assets/images/photo.png', ''), Buffer.from('ffd8ffe0', 'hex'));
  const outputDirectory = join(home, 'true');
  const nodes = [
    node('1', 'Sea', undefined, 'photo.png'),
    { id: '2', type: 'aiImage', data: { label: 'sea', imageUrl: 'asset://p1/images/a.jpg' } },
  ];
  putFile('p1', 'assets/images/a.jpg', 'unknown');
  await exportAssets({ nodes, outputDirectory });
  // As planned, "Sea.png" and "sea.jpg" do not clash. Once the first turns into a ".jpg" they
  // would, but for case, so it takes "_2".
  expect(Object.keys(unzipSync(readFileSync(join(outputDirectory, 'A_ trip_assets.zip'))))).toEqual([
    'Ungrouped/Sea_2.jpg',
    'Ungrouped/sea.jpg',
  ]);
});
