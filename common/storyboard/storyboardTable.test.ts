/*
 * Feeds small Markdown tables to the parser and checks which columns become fields, which rows
 * become shots and how lengths are read. The rule behind most cases is that text without a field
 * of its own ends up in a custom column. The last test turns a parsed table back into text.
 */
import { expect, test } from 'vitest';
import { parseStoryboardTable, storyboardShotsToText } from '.';

/**
 * The fixed time 0 makes the keys of custom columns depend on their position alone.
 */
const read = (...lines: string[]) => parseStoryboardTable(lines.join('\n'), 0);

test('the first table of a text becomes shots; empty cells keep their places', () => {
  // Shots are numbered 1 and 2, not 3 and 5 as written. The row with too few cells and the empty
  // one are skipped, and the line without a leading pipe ends the table, so row 11 is not read.
  // "约5秒" does not begin with a digit and gives 0.
  const table = read(
    '分镜如下：',
    '| 编号 | 景别 | Scene Description | 时长 | 备注 | 备注 |\r',
    '|---|:--:|---|---|---|---|\r',
    '| 3 | 近景 | 雨夜 \\| 霓虹 | 2.5秒 | a | b |\r',
    '| 5 |  | 渡轮 | 约5秒 |  | c |',
    '| 9 | 少一格 |',
    '|  |  |  |  |  |  |',
    '说明 | 不是一行',
    '| 11 | 远景 | 海 | 1 | d | e |',
  );
  expect(table?.customColumns.map(({ label }) => label)).toEqual(['备注', '备注']);
  // Equal labels need separate keys, or the second column would overwrite the first.
  const [one, two] = table!.customColumns.map(({ key }) => key);
  expect(table?.shots).toMatchObject([
    {
      shotNumber: 1,
      shotType: '近景',
      scene: '雨夜 | 霓虹',
      duration: 2.5,
      customFields: { [one!]: 'a', [two!]: 'b' },
    },
    { shotNumber: 2, shotType: '', scene: '渡轮', duration: 0, customFields: { [one!]: '', [two!]: 'c' } },
  ]);
  expect(table?.shots).toHaveLength(2);
});

test.each([
  ['no table', ['镜头 | 景别', '--- | ---', '1 | 近景']],
  ['no rows', ['| 镜头 | 景别 |', '|---|---|', '']],
  ['one known column', ['| 镜头 | Preis |', '|---|---|', '| 1 | 2 |']],
])('%s gives no storyboard', (_, lines) => {
  expect(read(...lines)).toBeUndefined();
});

/**
 * Merged under each row's fields, so text that lands in a wrong field fails the test.
 */
const NOTHING = { scene: '', shotType: '', description: '', dialogue: '', cameraMovement: '' };
// "画面" may mean scene or description, so it yields the scene to "场景" and takes the description if
// that is free. "镜头" is a shot number only if its cells look like numbers: "推近" makes it the
// camera movement.
test.each<[headers: string, cells: string, fields: object, own: Record<string, string>]>([
  ['场景 | 画面', '渡口 | 雾里的船', { scene: '渡口', description: '雾里的船' }, {}],
  ['画面 | 场景', '雾里的船 | 渡口', { scene: '渡口', description: '雾里的船' }, {}],
  ['场景 | 画面 | 画面描述', '渡口 | 雾 | 一艘船', { scene: '渡口', description: '一艘船' }, { 画面: '雾' }],
  ['旁白 | 对话', '夜深了 | 走吧', { dialogue: '夜深了' }, { 对话: '走吧' }],
  ['镜头描述 | 景别', '船靠岸 | 远景', { description: '船靠岸', shotType: '远景' }, {}],
  ['镜头 | 描述', '推近 | 船', { description: '船', cameraMovement: '推近' }, {}],
  ['镜头 | 描述', '镜头3 | 船', { description: '船' }, {}],
  ['Shot | Scene', 'S01 | Pier', { scene: 'Pier' }, {}],
  ['镜头 | 场景', '2-1 | 渡口', { scene: '渡口' }, {}],
  ['**场景** | **画面**', '渡口 | 雾<br>船', { scene: '渡口', description: '雾\n船' }, {}],
  [' | 场景 | 描述', '开头 | 渡口 | 船', { scene: '渡口', description: '船' }, { '—': '开头' }],
])('of "%s" no text is lost', (headers, cells, fields, own) => {
  const { shots, customColumns } = read(`| ${headers} |`, '|---|---|', `| ${cells} |`)!;
  const [shot] = shots;
  expect(shot).toMatchObject({ ...NOTHING, ...fields, shotNumber: 1 });
  expect(customColumns.map(({ key, label }) => [label, shot!.customFields[key]])).toEqual(
    Object.entries(own),
  );
});

// Ranges are subtracted when they run on from 0 without a gap, so "6-10秒" is 4; empty cells do not
// break the chain. Otherwise the leading number counts: "4-6秒" after "0-3秒" gives 4.
test.each([
  [
    ['0-3秒', '3-6秒', '6-10秒'],
    [3, 3, 4],
  ],
  [
    ['00:00-00:03', '', '00:03 – 01:06'],
    [3, 0, 63],
  ],
  [
    ['0s-2.5s', '2.5s-5s'],
    [2.5, 2.5],
  ],
  [
    ['0-3秒', '3-6秒', '**10秒**'],
    [3, 3, 10],
  ],
  // No times of the film.
  [
    ['3-5秒', '3-5秒'],
    [3, 3],
  ],
  [
    ['0-3秒', '4-6秒'],
    [0, 4],
  ],
  [
    ['5s', '2.5秒', '约3秒'],
    [5, 2.5, 0],
  ],
])('lengths written as %j are %j', (cells, lengths) => {
  const { shots } = read('| 描述 | 时长 |', '|---|---|', ...cells.map((cell) => `| 船 | ${cell} |`))!;
  expect(shots.map(({ duration }) => duration)).toEqual(lengths);
});

test('the sum at the end of a table is no shot', () => {
  // The bold marks are stripped before the first cell is compared with the words for a sum.
  const { shots } = read(
    '| # | Scene | Duration |',
    '|---|---|---|',
    '| 1 | Pier | 3s |',
    '| **Total** | | 3s |',
  )!;
  expect(shots).toMatchObject([{ shotNumber: 1, scene: 'Pier', duration: 3, customFields: {} }]);
});

test('shots as text name every field, a missing length with nothing', () => {
  const table = read('| 镜头 | 台词 | 道具 |', '|---|---|---|', '| 1 | 走吧 | 伞 |')!;
  const titles = {
    shotNumber: '镜号',
    scene: '场景',
    shotType: '景别',
    cameraMovement: '运镜',
    description: '描述',
    dialogue: '台词',
    duration: '时长',
  };
  expect(storyboardShotsToText(table.shots, titles, table.customColumns)).toBe(
    '镜号：1，场景：，景别：，运镜：，描述：，台词：走吧，时长：，道具：伞',
  );
});
