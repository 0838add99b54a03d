/*
 * Checks how stored addresses of media become addresses that the page loads. Two pieces of module
 * state are filled before the tests run, the versions of p1's files and the one allowed web host,
 * and the calls of `mediaPageUrl` rely on them. Addresses that may not load are expected as
 * `data:,#` followed by the web address.
 */
import { expect, test, vi } from 'vitest';
import { mediaPageUrl, noteMediaVersions } from './mediaAddress';
import { useWebMediaHosts } from './webMedia/useWebMediaHosts';

// Keys are decoded paths in the project, so `images/%E9%95%9C%E5%A4%B4%201.png` of p1 finds
// version 7, while the same name in p2 finds none.
noteMediaVersions('p1', { 'assets/images/镜头 1.png': 7, 'episodes/ep-002/assets/videos/a.mp4': 8 });

useWebMediaHosts.setState({ hosts: ['files.example.com'] });

test.each([
  ['asset://p1/images/%E9%95%9C%E5%A4%B4%201.png', '/~asset/p1/images/%E9%95%9C%E5%A4%B4%201.png?v=7'],
  ['projectfile://p1/assets/images/镜头 1.png', '/~projectfile/p1/assets/images/镜头 1.png?v=7'],
  ['/~asset/p1/episodes/ep-002/videos/a.mp4#t=0.1', '/~asset/p1/episodes/ep-002/videos/a.mp4?v=8#t=0.1'],
  ['/~asset/p1/episodes/ep-002/videos/a.mp4?v=3', '/~asset/p1/episodes/ep-002/videos/a.mp4?v=3'],
  ['asset://p2/images/%E9%95%9C%E5%A4%B4%201.png', '/~asset/p2/images/%E9%95%9C%E5%A4%B4%201.png'],
  ['https://files.example.com/a.mp4?b=c#t=1', '/~webmedia/https/files.example.com/a.mp4?b=c#t=1'],
  ['https://example.com/a.png', 'data:,#https://example.com/a.png'],
  [' HTTPS:\\\\example.com\\a', 'data:,#https://example.com/a'],
])('%s is loaded from %s', (stored, address) => {
  expect(mediaPageUrl(stored)).toBe(address);
});

test.each([
  ['http://studio.localhost/~asset/p2/a.png', true],
  ['http://studio.localhost:12308/?path=%2Fa.png', true],
  ['http://studio.localhost:5000/a.png?d=secret', false],
  ['https://studio.localhost/a.png', false],
  ['http://localhost:12308/?path=%2Fa.png', false],
])('of the servers on this machine only our own are asked: %s', (address, isOwn) => {
  vi.stubGlobal('location', new URL('http://studio.localhost/#/'));
  expect(mediaPageUrl(address)).toBe(isOwn ? address : `data:,#${address}`);
  vi.unstubAllGlobals();
});

// With `true` the host list is passed over: plain http becomes https, save for localhost, names
// under it and 127.x, which keep http.
test('what a service has published loads directly', () => {
  expect(mediaPageUrl('http://feeds.example/a.png', true)).toBe('https://feeds.example/a.png');
  expect(mediaPageUrl('http://127.0.0.1:1/a.png', true)).toBe('http://127.0.0.1:1/a.png');
});
