/*
 * Builds a throwaway tree of projects on the real disk and checks where each spelling of an
 * address leads from one episode, ep-002 of p1. The tree is made once while the module loads and
 * the tests only look things up in it, so both tables can share it. The first table compares the
 * whole answer, the second only its kind, which leaves the wording of the reasons free.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { resolveAddress } from './resolveAddress';
import { openWorkspace } from './Workspace';

const root = mkdtempSync(join(tmpdir(), 'projects-'));
const at = (path: string) => join(root, path);
for (const file of [
  'secret.png',
  'notes.txt',
  'p1/assets/images/a b.png',
  'p1/assets/audio/pack.wav',
  'p1/episodes/ep-002/assets/video/own.mp4',
  'p1/episodes/ep-002/assets/100%.png',
  'p1/notes.md',
  'p2/notes.md',
  'p2/assets/images/a.png',
  'p2/assets/notes.md',
]) {
  mkdirSync(dirname(at(file)), { recursive: true });
  writeFileSync(at(file), '');
}
symlinkSync(at('secret.png'), at('p1/assets/images/link.png'));
// Outside the workspace the extension that counts is that of the link's target: notes.png leads to
// notes.txt, so it is refused.
symlinkSync(at('notes.txt'), at('p1/assets/images/notes.png'));
const episode = openWorkspace(at('p1/episodes/ep-002'));

// In the second row "../" stops at the episode's root, leaving assets/video/own.mp4. In the third,
// "100%" cannot be decoded, so the plain spelling is looked up.
test.each([
  ['assets/video/own.mp4?v=2', 'p1/episodes/ep-002/assets/video/own.mp4'],
  ['../../assets/video/own.mp4', 'p1/episodes/ep-002/assets/video/own.mp4'],
  ['assets/100%.png', 'p1/episodes/ep-002/assets/100%.png'],
  ['/assets/audio/pack.wav', 'p1/assets/audio/pack.wav'],
  ['asset://p1/images/a%20b.png', 'p1/assets/images/a b.png'],
  ['asset://p1/episodes/ep-002/video/own.mp4', 'p1/episodes/ep-002/assets/video/own.mp4'],
  ['projectfile://p1/assets/audio/pack.wav', 'p1/assets/audio/pack.wav'],
  ['projectfile://p1/notes.md', 'p1/notes.md'],
  ['projectfile://p2/assets/images/a.png', 'p2/assets/images/a.png'],
  [at('secret.png'), 'secret.png'],
  [pathToFileURL(at('secret.png')).href, 'secret.png'],
  [`http://127.0.0.1:12308/?path=${encodeURIComponent(at('secret.png'))}`, 'secret.png'],
  [`http://studio.localhost:12308/?path=${encodeURIComponent(at('secret.png'))}`, 'secret.png'],
])('%s is found', (address, file) => {
  expect(resolveAddress(episode, address)).toEqual({ kind: 'file', file: at(file) });
});

// Several of these files do exist: p2/notes.md is refused because another project yields only
// media, and 100%.png because its address lacks the folder for the kind of file.
test.each([
  ['assets/gone.png', 'missing'],
  [at('notes.txt'), 'missing'],
  [at('p1/assets/images/notes.png'), 'missing'],
  ['asset://p1/images/link.png', 'missing'],
  ['asset://p1/images/..%2F..%2F..%2Fsecret.png', 'missing'],
  ['projectfile://p2/../secret.png', 'missing'],
  ['projectfile://p2/notes.md', 'missing'],
  ['asset://p2/notes.md', 'missing'],
  ['asset://p1/episodes/ep-002/100%25.png', 'missing'],
  ['ftp://host/a.png', 'missing'],
  ['//cdn.example/a.png', 'remote'],
  ['data:image/png;base64,AA', 'inline'],
])('%s is %s', (address, kind) => {
  expect(resolveAddress(episode, address).kind).toBe(kind);
});
