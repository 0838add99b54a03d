// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { type Canvas, readOpenCanvas } from '../../common/canvas';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { useCanvasStore } from '../stores';
import { TemplateReadonlyCanvas } from './TemplateReadonlyCanvas';

/**
 * Goes through the same reading as stored text. The ids are fixed, so two canvases made here clash
 * on purpose and differ only in labels and columns. The node of type "hologram" stands for a kind
 * that the program doesn't know.
 */
const canvasOf = (label: string, customColumns: object[] = []): Canvas =>
  readOpenCanvas(
    JSON.stringify({
      nodes: [
        {
          id: 'board',
          type: 'storyboard',
          position: { x: 0, y: 0 },
          data: { label, shots: [], customColumns },
        },
        { id: 'sound', type: 'aiSfx', position: { x: 0, y: 400 }, data: { label } },
        { id: 'odd', type: 'hologram', position: { x: 0, y: 800 }, data: { label: 'From elsewhere' } },
      ],
      edges: [{ id: 'e', source: 'board', target: 'sound' }],
    }),
  );

test("a stranger's canvas leaves the open one with the same ids as it is, and nothing in it can be pressed", async () => {
  installTestBridge();
  const { nodes, edges } = canvasOf('Mine');
  useCanvasStore.setState({ nodes, edges, isDirty: false });
  const columns = [
    { key: 'a', label: 'Light' },
    { key: 'b', label: 'Sound' },
  ];
  // The shown canvas has columns that the open one lacks, under the same id "board".
  const page = await renderForTest(<TemplateReadonlyCanvas canvas={canvasOf('Theirs', columns)} />);
  const shown = [...page.container.querySelectorAll<HTMLElement>('.react-flow__node')];
  // The unknown kind counts too: it has to be drawn, not dropped.
  expect(shown).toHaveLength(3);
  expect(shown.every((node) => node.hasAttribute('inert'))).toBe(true);
  expect(page.container.textContent).toContain('From elsewhere');
  await page.close();
  expect(useCanvasStore.getState()).toMatchObject({ isDirty: false });
  // The very same array, not an equal one: even a write that changed nothing would be noticed.
  expect(useCanvasStore.getState().nodes).toBe(nodes);
});
