/*
 * Drives the canvas share channels through the registered IPC handlers, with the hosted tables and
 * the object storage played by local doubles. One project and its files are made once and used by
 * all tests, and the tables keep their rows from test to test, so a test that depends on exact
 * rows sets them first. Sessions also carry over: a test may end signed out or under a second
 * account, which is why each one begins with a fresh sign-in. The first test follows a share from
 * submission through approval, the others cover listing and refusals.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CanvasShareProgress } from '../../bridge';
import { ipc } from '../../platform/desktop';
import { ask, dataOf, makeWindow } from '../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { makeProject, putFile } from '../../tests/projects';
import { registerSupabaseHandlers } from '../account';
import { registerCanvasShareHandlers } from '.';

let doubles: Doubles;
const signIn = (email = 'anna@doubles.test') =>
  dataOf(ask('account:supabaseLogin', { email, password: 'correct horse' }));
/**
 * A function, because `doubles` is assigned only in `beforeAll`, after this line has run.
 */
const shares = () => doubles.hosted.table('canvas_template_shares').rows;
/**
 * The title has blanks at both ends on purpose: the stored row is expected to hold the trimmed
 * 'Storm'.
 */
const share = {
  projectId: 'p1',
  episodeId: 'ep-002',
  title: ' Storm ',
  categoryId: 1,
  coverAssetUrl: 'projectfile://p1/exports/final.mp4',
  coverMediaType: 'video' as const,
};

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  vi.spyOn(console, 'error').mockReturnValue();
  registerSupabaseHandlers();
  registerCanvasShareHandlers();
  doubles.hosted.addUser('bert@doubles.test', 'correct horse');
  doubles.hosted.table('canvas_template_categories').set([
    { id: 2, name: 'Ads', sort_order: 2 },
    { id: 1, name: 'Films', sort_order: 1 },
  ]);
  await makeProject({ seriesMode: 'multi' }, 2);
  // Each file holds its own path as content, so the bytes found in the storage later tell which
  // file was uploaded.
  for (const file of ['assets/images/a.png', 'assets/images/a.png.webp', 'exports/final.mp4']) {
    putFile('p1', file, file);
  }
  // The project's own canvas has no nodes. Reading it in place of the episode's would end in
  // 'Canvas is empty', so a successful submission shows that the episode was used.
  putFile('p1', 'canvas.json', '{"nodes":[],"edges":[]}');
  // The first address is a prefix of the second. Replacing it as plain text would also change the
  // start of the longer one and leave a broken address ending in '.webp'.
  const [picture, longer] = ['asset://p1/images/a.png', 'asset://p1/images/a.png.webp'];
  const nodes = [
    { id: 'a', type: 'image', data: { imageUrl: picture } },
    { id: 'b', type: 'image', data: { imageUrl: longer } },
    { id: 'c', type: 'canvasScene', data: { content: `![sea](${picture})![sky](${longer}), at night` } },
  ];
  putFile('p1', 'episodes/ep-002/canvas.json', JSON.stringify({ nodes, edges: [] }));
});
beforeEach(async () => {
  await signIn();
});
afterAll(async () => {
  await ask('account:supabaseLogout');
  expect(doubles.leaks()).toEqual([]);
  await doubles.stop();
});

test('a shared canvas can be read with its media: by its author, and once it is approved by everybody', async () => {
  // Progress messages arrive at the window that submits, so this window collects them in order for
  // the comparison below.
  const heard: CanvasShareProgress[] = [];
  const window = makeWindow((_, progress) => heard.push(progress as CanvasShareProgress));
  const { shareId } = (await ipc.invoke(window, 'canvasShare:submit', share)) as { shareId: string };
  expect(heard.map(({ phase, current, total }) => `${phase} ${current}/${total}`)).toEqual([
    'scanning 0/1',
    'uploading_assets 1/2',
    'uploading_assets 2/2',
    'uploading_cover 0/1',
    'uploading_canvas 0/1',
    'submitting 0/1',
    'done 1/1',
  ]);
  // Four mentions in three nodes name only two different addresses, hence three nodes but two
  // assets.
  expect(shares()).toMatchObject([
    { id: shareId, title: 'Storm', node_count: 3, asset_count: 2, author_display_name: 'Anna' },
  ]);

  const detail = await ask('canvasShare:getDetail', shareId);
  if (!detail.success) throw new Error(detail.error);
  expect(detail.summary).toMatchObject({ categoryName: 'Films', reviewStatus: 'pending' });
  const [picture, longer, scene] = detail.nodes.map(({ data }) => data);
  // Goes back from a URL to the stored bytes: the path without its leading slash, decoded, is the
  // object key.
  const stored = (url: unknown) =>
    doubles.storage.objects.get(decodeURIComponent(new URL(String(url)).pathname.slice(1)))?.bytes.toString();
  expect(stored(picture?.imageUrl)).toBe('assets/images/a.png');
  expect(stored(longer?.imageUrl)).toBe('assets/images/a.png.webp');
  // Takes what stands between '](' and ')' in the Markdown text, so addresses inside prose are
  // checked as well as those in `imageUrl`.
  const inText = String(scene?.content).match(/(?<=\]\()[^)]+/g);
  expect(inText?.map(stored)).toEqual(['assets/images/a.png', 'assets/images/a.png.webp']);
  expect(stored(detail.summary.coverUrl)).toBe('exports/final.mp4');

  await signIn('bert@doubles.test');
  // To another account a pending share gives the same answer as an id that does not exist.
  expect(await ask('canvasShare:getDetail', shareId)).toEqual({ success: false, error: 'Not found' });
  expect(await ask('canvasShare:getDetail', 'none')).toEqual({ success: false, error: 'Not found' });
  // Approval is played by changing the row in the table directly; nothing else differs between the
  // refused and the successful request.
  shares()[0]!.review_status = 'approved';
  expect(await ask('canvasShare:getDetail', shareId)).toMatchObject({ success: true });
});

test('approved shares come page by page, featured ones first, also to people who are not signed in', async () => {
  const row = (id: string, more: object) => ({
    id,
    category_id: 1,
    cover_oss_key: 'cover.png',
    cover_media_type: 'image',
    review_status: 'approved',
    submitted_at: '2026-05-01T00:00:00Z',
    ...more,
  });
  doubles.hosted
    .table('canvas_template_shares')
    .set([
      row('old', {}),
      row('new', { submitted_at: '2026-06-01T00:00:00Z' }),
      row('waiting', { review_status: 'pending' }),
      row('featured', { is_featured: true }),
      row('ad', { category_id: 2 }),
    ]);
  // Category 1 has three approved rows. The featured one leads although 'new' was submitted later,
  // and 'old' is left for the next page.
  expect(await ask('canvasShare:listApproved', { pageSize: 2, categoryId: 1 })).toMatchObject({
    total: 3,
    items: [{ id: 'featured', coverUrl: expect.stringContaining('cover.png') }, { id: 'new' }],
  });
  // The pending row is dropped even when asked for by id, and the result does not follow the order
  // of the ids.
  const some = await ask('canvasShare:listApproved', { ids: ['old', 'waiting', 'ad'] });
  expect(some.success && some.items.map(({ id }) => id)).toEqual(['ad', 'old']);
  await ask('account:supabaseLogout');
  // Pages count from 0, so page 1 of size 2 holds the third row. Signed out, the row is still
  // listed but its cover address is empty.
  expect(await ask('canvasShare:listApproved', { page: 1, pageSize: 2, categoryId: 1 })).toMatchObject({
    total: 3,
    items: [{ id: 'old', coverUrl: '' }],
  });
  expect(await ask('canvasShare:listCategories')).toMatchObject({
    data: [{ id: 1, name: 'Films', sortOrder: 1 }, { id: 2 }],
  });
});

test('what cannot be shared is not handed in, and the reason is told', async () => {
  // Starts from an empty table, so that the last check can prove that none of the attempts left a
  // row.
  doubles.hosted.table('canvas_template_shares').set([]);
  const secret = putFile('p1', '../../settings.png');
  putFile(
    'p1',
    'episodes/ep-001/canvas.json',
    '{"nodes":[{"data":{"imageUrl":"asset://p1/images/gone.png"}}]}',
  );
  const submit = (more: object) => ask('canvasShare:submit', { ...share, ...more });
  // Each attempt stops at a different step: a plain path fails the scheme check, the episode names
  // a missing picture, and the last has a missing cover.
  const failures = [
    await submit({ coverAssetUrl: secret }),
    await submit({ episodeId: 'ep-001' }),
    await submit({ coverAssetUrl: 'asset://p1/images/gone.png' }),
  ];
  expect(failures).toMatchObject([
    { error: 'The cover must be a file of a project' },
    { error: expect.stringMatching(/^Failed to upload asset:\/\/p1\/images\/gone.png: /) },
    { error: expect.stringContaining('gone.png') },
  ]);
  await makeProject({ id: 'p2' });
  // The cover still belongs to p1, but the canvas is examined before the cover is located, so
  // emptiness is the reason told.
  expect(await submit({ projectId: 'p2', episodeId: undefined })).toMatchObject({ error: 'Canvas is empty' });
  await ask('account:supabaseLogout');
  expect(await submit({})).toMatchObject({ error: 'Sign in to share canvas' });
  expect(shares()).toEqual([]);
});
