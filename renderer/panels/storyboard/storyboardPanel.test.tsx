// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type CanvasNodeData, createCanvasEdge, findUnused, normalizeNodeData } from '../../../common/canvas';
import { emptyShot } from '../../../common/storyboard';
import { renderForTest } from '../../renderForTest';
import { useCanvasNode, useCanvasStore } from '../../stores';
import { StoryboardPropertiesPanel } from './StoryboardPropertiesPanel';

/**
 * Panel stands in for the dock's owner: it takes the board from the store and writes patches back
 * there, so an edit is drawn again only after it has gone through the store. The board must be in
 * the store before the first render, as its data is read without a check.
 */
function Panel() {
  const data = useCanvasNode('board')!.data as CanvasNodeData['storyboard'];
  const onUpdate = (patch: Record<string, unknown>) =>
    useCanvasStore.getState().patchNodeData('board', patch);
  return (
    <StoryboardPropertiesPanel nodeId="board" data={data} onUpdate={onUpdate} onGenerate={async () => true} />
  );
}

/**
 * Reads the store anew at each call, and expects the board to be the first node.
 */
const shots = () => (useCanvasStore.getState().nodes[0]!.data as CanvasNodeData['storyboard']).shots;
let page: Awaited<ReturnType<typeof renderForTest>>;
beforeEach(async () => {
  // The ids equal the scenes, so that an expectation can still name a shot after its number has
  // changed.
  const data = normalizeNodeData(
    'storyboard',
    { shots: ['sea', 'fog', 'pier'].map((scene, at) => ({ ...emptyShot(at + 1), id: scene, scene })) },
    'board',
  );
  // Two links leave rows of the board, shot-sea to of-sea and shot-fog to of-fog; the row of pier
  // has none.
  useCanvasStore.setState({
    loadedProjectId: 'p',
    nodes: [
      { id: 'board', type: 'storyboard', position: { x: 0, y: 0 }, data },
      { id: 'of-sea', type: 'aiImage', position: { x: 900, y: 0 }, data: { prompt: 'Waves' } },
    ],
    edges: ['sea', 'fog'].map((id) => createCanvasEdge('board', `of-${id}`, `shot-${id}`)),
    selectedShotId: null,
  });
  page = await renderForTest(<Panel />);
});
// Unmounts before the reset, because Panel cannot draw without its board.
afterEach(async () => {
  await page.close();
  useCanvasStore.getState().resetCanvas();
});

test('a shot that is deleted takes its links along, and the others move up', async () => {
  await page.click(page.button('Delete 1'));
  // Ids stay with their shots while numbers are given out again: fog goes from 2 to 1, pier from 3
  // to 2.
  expect(shots().map(({ id, shotNumber }) => [id, shotNumber])).toEqual([
    ['fog', 1],
    ['pier', 2],
  ]);
  expect(useCanvasStore.getState().edges.map(({ target }) => target)).toEqual(['of-fog']);
  const canvas = useCanvasStore.getState();
  expect([...findUnused(canvas)]).toEqual(['of-sea']);
  canvas.undo();
  // Undo must take back the mark on the picture as well as the deletion, hence the comparison of
  // its whole data.
  expect(useCanvasStore.getState().nodes[1]!.data).toEqual({ prompt: 'Waves' });
  await page.click(page.button('Delete 1'));
  await page.click(page.button('Add Shot'));
  // Two shots are left, so the new one gets number 3 and stands at index 2.
  expect(shots()[2]).toMatchObject({ shotNumber: 3, scene: '', shotType: '', duration: 0 });
});

test('a column that was removed comes back with its texts', async () => {
  const board = () => useCanvasStore.getState().nodes[0]!.data as CanvasNodeData['storyboard'];
  const customColumns = [{ key: 'prop', label: 'Props' }];
  const written = board().shots.map((shot) => ({ ...shot, customFields: { prop: 'umbrella' } }));
  const data = { shots: written, customColumns, columnWidths: { prop: 200 } };
  await act(async () => useCanvasStore.getState().patchNodeData('board', data));
  await page.click(page.button('Remove'));
  expect(board()).toMatchObject({ customColumns: [] });
  await act(async () => useCanvasStore.getState().undo());
  // The column, its width and the texts in the shots must all be back after the one undo.
  expect(board()).toMatchObject(data);
});

test('the chosen shot is edited field by field; a length can be typed with its fraction', async () => {
  await page.click(page.button('2fog'));
  const length = page.container.querySelector<HTMLInputElement>('input[type="number"]')!;
  // Each string is the whole content of the field after a key. At "0." the stored number is still
  // 0, and a field redrawn from it would lose the point.
  for (const typed of ['0', '0.', '0.5']) await page.type(length, typed);
  expect(length.value).toBe('0.5');
  expect(shots()[1]).toMatchObject({ id: 'fog', duration: 0.5 });
  await page.type(length, '');
  expect(shots()[1]!.duration).toBe(0);
  await page.type(page.container.querySelector('textarea')!, 'thick fog');
  expect(shots().map(({ scene }) => scene)).toEqual(['sea', 'thick fog', 'pier']);
});

test('one voice for all lines takes in what is typed, letter by letter', async () => {
  const { nodes, edges, editCanvas } = useCanvasStore.getState();
  const lines = ['I make tofu.', 'For twelve years.', 'Come by.'];
  // The voice speaks the three lines joined by spaces, and its link names no row.
  const voice = { id: 'voice', type: 'aiAudio', position: { x: 0, y: 0 }, data: { prompt: lines.join(' ') } };
  const board = nodes[0]!.data as CanvasNodeData['storyboard'];
  const data = { ...board, shots: board.shots.map((shot, at) => ({ ...shot, dialogue: lines[at]! })) };
  await act(async () =>
    editCanvas(() => ({
      nodes: [{ ...nodes[0]!, data }, voice],
      edges: [...edges, createCanvasEdge('board', 'voice')],
    })),
  );
  const said = () => useCanvasStore.getState().nodes[1]!.data.prompt;
  await page.click(page.button('2fog'));
  // The field is looked up once by its text, since that text is gone after the first change.
  const line = [...page.container.querySelectorAll('textarea')].find(({ value }) => value === lines[1])!;
  for (const typed of ['', 'o', 'o ', 'For ages.']) await page.type(line, typed);
  expect(said()).toBe('I make tofu. For ages. Come by.');
  // With the old line typed back, the voice must have its first words again, spaces included.
  await page.type(line, lines[1]!);
  expect(said()).toBe(lines.join(' '));
});
