/*
 * Writes cards into a project and compares the text describeCast makes of them, once in full and
 * once brief, with an unreadable card among them.
 */
import { expect, test } from 'vitest';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { describeCast } from './describeCast';

test('agents hear of cast and places without reading their cards', async () => {
  useFreshHome();
  await makeProject({ projectType: 'short-drama' }, 1);
  const put = (path: string, card: object) => putFile('p1', path, JSON.stringify(card));
  const anchorImageUrl = 'asset://p1/anchors/a.jpg';
  put('characters/char-amos.json', {
    id: 'char-amos',
    name: 'Amos',
    formerNames: ['Abel'],
    age: 63,
    fixedTraits: ['white beard', 'navy cap'],
    anchorImageUrl,
  });
  // The expected line reports no missing picture, which tellCharacter leaves out only for a
  // character with isSystem.
  put('characters/char-narrator.json', { id: 'char-narrator', name: 'Narrator' });
  // As agents write it.
  put('locations/loc-room.json', { id: 'loc-room', name: 'Lamp room', timeVariants: ['night'] });
  // Half a JSON object: it gets no line, and the good cards keep theirs.
  putFile('p1', 'characters/broken.json', '{');
  expect(await describeCast('p1')).toBe(
    [
      '角色：',
      '- char-narrator Narrator；没有参考录音',
      '- char-amos Amos（原名Abel，一律写现名），63：white beard、navy cap；锚点图 asset://p1/anchors/a.jpg；没有参考录音',
      '场景：',
      '- loc-room Lamp room；没有night 的锚点图',
    ].join('\n'),
  );
  // Brief drops traits and address, and says only that a picture exists.
  expect(await describeCast('p1', { isBrief: true })).toContain(
    '- char-amos Amos（原名Abel，一律写现名），63；有锚点图；没有参考录音',
  );
});
