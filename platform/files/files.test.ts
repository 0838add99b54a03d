/*
 * Runs the file helpers against a real temporary folder and checks what is on the disk afterwards.
 * Where behaviour depends on the system, the platform, the path rules, the move or the existence
 * check is passed in, so that Windows cases run elsewhere too. Several tests first lay out what a
 * killed program would leave. They share one folder and keep apart by using different names in it.
 */
import { mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { readdir, readFile, rename, utimes, writeFile } from 'node:fs/promises';
import { devNull, homedir, tmpdir } from 'node:os';
import { join, win32 } from 'node:path';
import { expect, test } from 'vitest';
import {
  copyFileAtomic,
  findOnPath,
  fingerprintOf,
  getDirectorySize,
  getDirectorySizeExcluding,
  homeFolder,
  makeFolder,
  putBackFolders,
  readRegularTextSync,
  readTextIfThere,
  removeLeftovers,
  renameWhenFree,
  replaceFolder,
  requireRoom,
  resolveInside,
  withKeyedLock,
  writeFileAtomic,
} from '.';

const folder = mkdtempSync(join(tmpdir(), 'files-'));

test('HOME names the home folder, but on Windows, where other shells have their own idea of it', () => {
  expect(homeFolder({ HOME: '/home/mei' }, 'linux')).toBe('/home/mei');
  expect(homeFolder({ HOME: '/msys/home/mei' }, 'win32')).toBe(homedir());
});

test('a failed write keeps the old file and leaves no temporary one', async () => {
  const file = join(folder, 'kept', 'a.txt');
  await writeFileAtomic(file, 'old', { durable: true });
  // The cast gets a number past the types, so that the write fails while it is under way.
  await expect(writeFileAtomic(file, 42 as never)).rejects.toThrow();
  await expect(copyFileAtomic(join(folder, 'gone'), file)).rejects.toThrow('ENOENT');
  expect(await readFile(file, 'utf8')).toBe('old');
  expect(readdirSync(join(folder, 'kept'))).toEqual(['a.txt']);
});

/** Windows while a file is held open: for good by one of our players, which lets it be renamed, or for two looks. */
const heldBy = {
  // It refuses each move onto the film's name but none away from it, so the new film gets in only
  // once the old one has been renamed.
  player: (to: string) => to.endsWith('final.mp4'),
  // Looks 0 and 1 are refused and the third goes through, so trying again is enough.
  scanner: (_: string, look: number) => look < 2,
};

test.each([
  ['scanner', 'win32', 'new'],
  ['player', 'win32', 'new'],
  ['player', 'linux', 'old'],
] as const)('a film that a %s holds open on %s is the %s one', async (holder, platform, content) => {
  const films = join(folder, `${holder}-${platform}`);
  const [render, film] = [join(films, 'render.mp4'), join(films, 'final.mp4')];
  await writeFileAtomic(render, 'new');
  await writeFileAtomic(film, 'old');
  let looks = 0;
  const move: typeof rename = async (from, to) => {
    // The film counts as held only while it is in the folder. Because of the &&, a look is not
    // counted once it has been moved away.
    const isHeld = readdirSync(films).includes('final.mp4') && heldBy[holder](String(to), looks++);
    if (isHeld) throw Object.assign(new Error('in use'), { code: 'EPERM' });
    await rename(from, to);
  };
  // A move that succeeds skips the catch, and one that fails must fail with EPERM. Which of the
  // two happened shows in the content below.
  await renameWhenFree(render, film, { platform, move }).catch((error) => expect(error.code).toBe('EPERM'));
  expect(await readFile(film, 'utf8')).toBe(content);
  // After a success the old film must not remain under another name either.
  expect(readdirSync(films)).toEqual(content === 'new' ? ['final.mp4'] : ['final.mp4', 'render.mp4']);
});

test('a name may be as long as the disk allows', async () => {
  // The character takes three bytes in UTF-8, so the name has 83 × 3 + 4 = 253 bytes, just under
  // the usual limit of 255. A temporary name made by lengthening it would not fit.
  const file = join(folder, `${'春'.repeat(83)}.png`);
  await writeFileAtomic(file, 'tea');
  expect(await readFile(file, 'utf8')).toBe('tea');
});

test('a folder is made with those above it, also by several at once', async () => {
  const deep = join(folder, 'drive/films/2027');
  // The calls race for the same parents. The mkdir that comes second fails, which makeFolder
  // accepts because the folder is there by then.
  await Promise.all([makeFolder(deep), makeFolder(deep), makeFolder(join(folder, 'drive'))]);
  expect(readdirSync(join(folder, 'drive/films'))).toEqual(['2027']);
  writeFileSync(join(folder, 'a file'), '');
  // A file in the way gives ENOTDIR rather than ENOENT, so makeFolder raises it without trying the
  // parents.
  await expect(makeFolder(join(folder, 'a file/films'))).rejects.toThrow('ENOTDIR');
});

test.runIf(process.platform === 'linux')(
  'where the system makes no files, the refusal names ours',
  async () => {
    await expect(writeFileAtomic('/proc/a.txt', '')).rejects.toThrow("'/proc/a.txt'");
    // Going up from /proc/films/2027, makeFolder finds /proc in place, so the mkdir that finally
    // fails is the one for /proc/films.
    await expect(writeFileAtomic('/proc/films/2027/a.txt', '')).rejects.toThrow("'/proc/films'");
  },
);

test('what killed programs have left goes, what may still be written stays', async () => {
  const [old, film, young] = [
    '.0c6c7d0e-3f4b-4f6e-9a2c-3f1d2e4b5a6c.tmp',
    '.0c6c7d0e-3f4b-4f6e-9a2c-3f1d2e4b5a6c.mp4',
    '.1c6c7d0e-3f4b-4f6e-9a2c-3f1d2e4b5a6c.tmp',
  ];
  const leftovers = join(folder, 'leftovers');
  await makeFolder(join(leftovers, 'assets'));
  // This is 100 seconds more than the hour after which a leftover may go.
  const hourAgo = new Date(Date.now() - 3_700_000);
  // A folder that somebody has packed may lead to others, and back to itself.
  const elsewhere = join(folder, 'elsewhere');
  // By name and age this file would be deleted; it stays because it is reached through a link.
  await writeFileAtomic(join(elsewhere, old!), '');
  await utimes(join(elsewhere, old!), hourAgo, hourAgo);
  symlinkSync(elsewhere, join(leftovers, 'link'));
  // Each link leads back to its own folder, so a walk that followed them would branch four ways at
  // every level.
  for (const name of ['a', 'b', 'c', 'd']) symlinkSync('.', join(leftovers, name));
  for (const name of [old!, film!, young!, 'mine.tmp']) {
    await writeFile(join(leftovers, 'assets', name), '');
    // The young file keeps its present time. "mine.tmp" is made old as well, so its name alone
    // must save it.
    if (name !== young) await utimes(join(leftovers, 'assets', name), hourAgo, hourAgo);
  }
  await removeLeftovers(leftovers);
  expect((await readdir(join(leftovers, 'assets'))).sort()).toEqual([young, 'mine.tmp']);
  expect(await readdir(elsewhere)).toEqual([old]);
});

test('only ordinary files are read, and no longer ones than asked for', async () => {
  const file = join(folder, 'long.txt');
  await writeFile(file, 'four');
  // The limit itself is allowed: four bytes pass at 4 and fail at 3.
  expect(readRegularTextSync(file, 4)).toBe('four');
  expect(() => readRegularTextSync(file, 3)).toThrow('too large');
  await expect(readTextIfThere(devNull)).rejects.toThrow('no ordinary file');
  await expect(fingerprintOf(devNull)).rejects.toThrow('no ordinary file');
  expect(await readTextIfThere(join(folder, 'none'))).toBeUndefined();
});

test('too little room on a disk is a full disk, and a folder that is not there yet has any', async () => {
  await requireRoom(folder, 1);
  // The same impossible amount is asked for twice; the two calls differ in whether the folder
  // exists.
  await requireRoom(join(folder, 'later'), Number.MAX_SAFE_INTEGER);
  await expect(requireRoom(folder, Number.MAX_SAFE_INTEGER)).rejects.toMatchObject({ code: 'ENOSPC' });
});

test('folders are measured by the files in them', async () => {
  const size = join(folder, 'size');
  await writeFileAtomic(join(size, 'assets/film'), Buffer.alloc(5000));
  await writeFileAtomic(join(size, 'deep/er/a'), Buffer.alloc(70));
  await writeFileAtomic(join(size, 'b'), Buffer.alloc(7));
  // 5000 + 70 + 7 bytes; without "assets", 77 remain. So small a total also shows that the
  // folders' own sizes are not counted.
  expect(await getDirectorySize(size)).toBe(5077);
  expect(await getDirectorySizeExcluding(size, ['assets'])).toBe(77);
  expect(await getDirectorySize(join(size, 'b'))).toBe(0);
});

test('tasks of one key run in order, past a failure', async () => {
  const seen: string[] = [];
  const task = (name: string, wait: number) => async () => {
    seen.push(`${name} starts`);
    await new Promise((done) => setTimeout(done, wait));
    seen.push(`${name} ends`);
    // It throws after noting its end, so that the order seen below includes the start of "b" after
    // a failure.
    if (name === 'a') throw new Error('a failed');
    return name;
  };
  const first = withKeyedLock('canvas', task('a', 20));
  // With no wait of its own, "b" would end before "a" if the two ran side by side.
  const second = withKeyedLock('canvas', task('b', 0));
  await expect(first).rejects.toThrow('a failed');
  expect(await second).toBe('b');
  expect(seen).toEqual(['a starts', 'a ends', 'b starts', 'b ends']);
});

test('a named path stays inside its root, links included', () => {
  const root = join(folder, 'project');
  mkdirSync(join(root, 'assets'), { recursive: true });
  // Its path begins with the whole path of the root, so comparing the beginnings of the two
  // strings would take it for a place inside.
  mkdirSync(join(folder, 'project-two'));
  writeFileSync(join(folder, 'secret'), '');
  symlinkSync(folder, join(root, 'assets', 'out'));
  // The link's target does not exist, so it cannot be resolved like the other one, yet it must
  // still count as leading out.
  symlinkSync(join(folder, 'not-yet'), join(root, 'broken'));
  expect(resolveInside(root, 'assets/new/picture.png')).toBe(join(root, 'assets/new/picture.png'));
  // Two dots that merely begin a name are no step to the parent.
  expect(resolveInside(root, '..name.md')).toBe(join(root, '..name.md'));
  const outside = ['../secret', '../project-two/a', join(folder, 'secret'), 'assets/out/secret', 'broken'];
  for (const path of [...outside, 'broken/a', 'a\0b']) {
    expect(resolveInside(root, path), path).toBeUndefined();
  }
});

// A row without a place expects undefined. In the second row the root matches regardless of case,
// and the answer keeps the spelling of the path asked for.
test.each<[path: string, place?: string]>([
  ['assets/a.png', 'D:\\Films\\one\\assets\\a.png'],
  ['d:/films/ONE/a.md', 'd:\\films\\ONE\\a.md'],
  ['..\\two\\a.md'],
  ['C:\\Films\\one\\a.md'],
  ['\\\\server\\share\\a.md'],
  ['canvas.json::$DATA'],
  ['Episode 1: the sea.md'],
])('on Windows a project has "%s" at %s', (path, place) => {
  expect(resolveInside('D:\\Films\\one', path, win32)).toBe(place);
});

test('a program is found on the search path, never in the folder at work', () => {
  const found = (search: string) =>
    findOnPath('ffmpeg', search, {
      platform: 'win32',
      // Accepting nothing but the .exe shows that the ending was added to the bare name.
      exists: (path) => path.endsWith('ffmpeg.exe'),
      paths: win32,
    });
  // ".", the empty entry and "bin" are relative and drop out. The quotes must come off before that
  // check, or C:\Tools would drop out too. D:\x would also match, but the first folder wins.
  expect(found('.;;bin;"C:\\Tools";D:\\x')).toBe('C:\\Tools\\ffmpeg.exe');
  expect(found('.;bin')).toBeUndefined();
});

test('a folder whose replacement was broken off comes back', async () => {
  const parent = join(folder, 'replaced');
  const put = (path: string) => writeFileAtomic(join(parent, path), path);
  // Killed with the old one taken away, killed with the new one in its place, and killed while it was being filled.
  for (const path of ['.a.old/1', '.a.new/2', '.b.old/1', 'b/2', '.c.new/2', 'c/1']) await put(path);
  // The files have digits for names, so this leaves out the folders but would still list a file in
  // a forgotten ".old" or ".new" one.
  const files = async () =>
    (await readdir(parent, { recursive: true })).filter((path) => /\d$/.test(path)).sort();
  await putBackFolders(parent);
  // "a" was missing, so its old content returns; "b" and "c" were in place and stay, and what lay
  // beside them is gone.
  expect(await files()).toEqual(['a/1', 'b/2', 'c/1']);

  // "d" exists only as its old copy here, and a replacement that fails must still end with it back
  // in place.
  await put('.d.old/1');
  const broken = replaceFolder(join(parent, 'd'), () => Promise.reject(new Error('No network')));
  await expect(broken).rejects.toThrow('No network');
  await replaceFolder(join(parent, 'a'), (fresh) => writeFile(join(fresh, '3'), ''));
  // "a/1" is gone: the fresh folder takes the place of the old one and is not merged with it.
  expect(await files()).toEqual(['a/3', 'b/2', 'c/1', 'd/1']);
});
