// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { ProjectRecord } from '../../../common/project';
import type { VisualSpec } from '../../../common/visualSpec';
import { installTestBridge } from '../../installTestBridge';
import { useProjectStore } from '../../stores';
import { mergeVisualSpecs, visualSpecSource, writeVisualSpecText } from './visualSpecText';

/**
 * The common starting point: the cases below state only what differs from it.
 */
const saved: VisualSpec = {
  version: '1',
  aspectRatio: '16:9',
  style: 'noir',
  promptAnchor: 'fog',
  revision: 1,
  source: 'default',
  updatedAt: '2026-01-01T00:00:00.000Z',
};
const write = (changes: Partial<VisualSpec>) => writeVisualSpecText({ ...saved, ...changes });

// Each row holds a name, the fields typed here, the fields found in the file and the expected
// merge, where `undefined` stands for a conflict.
test.each<[string, Partial<VisualSpec>, Partial<VisualSpec>, Partial<VisualSpec> | undefined]>([
  [
    'different fields',
    { promptAnchor: 'rain' },
    { notes: 'cold', revision: 2 },
    { promptAnchor: 'rain', notes: 'cold', revision: 2 },
  ],
  ['the same change', { style: 'anime' }, { style: 'anime', revision: 2 }, { style: 'anime', revision: 2 }],
  ['one field in two ways', { style: 'anime' }, { style: 'comic', revision: 2 }, undefined],
])('a spec typed here and changed elsewhere: %s', (_, typed, found, merged) => {
  // `write({})` is the text both sides began with. Revision 2 survives because the merge builds on
  // the found spec and lays only the typed changes over it.
  const text = mergeVisualSpecs(write(typed), write({}), write(found));
  // `&&` lets `undefined` through on both sides, so the conflict row compares without parsing.
  expect(text && JSON.parse(text)).toEqual(merged && { ...saved, ...merged });
});

test('a spec saved while its user goes on to another project is not taken for the spec of that one', async () => {
  installTestBridge({ 'visual-spec:patch': ipcOk({ ...saved, revision: 2 }) });
  useProjectStore.setState({ activeProject: { id: 'p1' } as ProjectRecord, visualSpec: saved });
  // Not awaited yet: the project has to change between the request and its answer.
  const saving = visualSpecSource('p1', 'visual-spec.json').write(write({}));
  const other = { ...saved, promptAnchor: 'sun' };
  useProjectStore.setState({ activeProject: { id: 'p2' } as ProjectRecord, visualSpec: other });
  await saving;
  // Compared by identity, so even an equal copy put in its place would fail.
  expect(useProjectStore.getState().visualSpec).toBe(other);
});
