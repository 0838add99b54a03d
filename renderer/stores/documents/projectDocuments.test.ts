// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { invalidateMarkdownDocumentCache, listProjectDocuments } from './projectDocuments';

// Holds each answer back by hand, so that the two reads overlap and the dropped one finishes
// first.
test('a list that was dropped while it was read is not kept, though a newer one is on its way', async () => {
  const answers: ((path: string) => void)[] = [];
  const bridge = installTestBridge({
    'file:listMarkdownDocuments': async () => {
      const relativePath = await new Promise<string>((resolve) => answers.push(resolve));
      return ipcOk({ documents: [{ relativePath, updatedAt: '' }], fileTimestamps: {} });
    },
  });
  const before = listProjectDocuments('p');
  invalidateMarkdownDocumentCache('p');
  const after = listProjectDocuments('p');
  // The dropped request is no longer the one in `requests`, so its list is not cached and the
  // newer entry stays.
  answers[0]?.('old.md');
  await before;
  // With nothing cached, this call joins the second read.
  const meanwhile = listProjectDocuments('p');
  answers[1]?.('new.md');
  for (const list of [await after, await meanwhile, await listProjectDocuments('p')]) {
    expect(list.documents[0]?.relativePath).toBe('new.md');
  }
  // Two reads serve four calls.
  expect(bridge.asked).toHaveLength(2);
});
