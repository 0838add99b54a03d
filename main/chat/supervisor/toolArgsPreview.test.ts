/*
 * Pins the text of two previews of a tool call's raw argument string: one for replies, one for
 * approval questions. Each table row holds a tool name, that string and the expected preview. Rows
 * are compared with toEqual, so an expectation can be an exact string or a stringMatching pattern
 * where the size may vary.
 */
import { expect, test } from 'vitest';
import { buildApprovalArgsPreview, formatToolArgsPreview } from './toolArgsPreview';

const node = { id: 'a', type: 'aiImage', position: { x: 0, y: 0 } };
/**
 * The meta filler takes this past 60,000 characters, where the reply preview gives approximate
 * counts ("~40 node(s)") instead of listing nodes as the two-node row does.
 */
const large = JSON.stringify({
  nodes: Array(40).fill(node),
  edges: [{ source: 'a', target: 'b' }],
  meta: 'x'.repeat(60_000),
});
/**
 * With 30 operations, the expected "+6 more" means 24 are listed.
 */
const operations = Array.from({ length: 30 }, (_, at) => ({ op: 'add', path: `/nodes/${at}`, value: 'abc' }));

test.each([
  ['exec', '   ', '(empty)'],
  ['exec', '{"command":"ls"}', '{\n  "command": "ls"\n}'],
  ['exec', 'no JSON', 'no JSON'],
  ['exec', 'x'.repeat(250_000), 'exec — 参数过大（250,000 字符），已省略预览以避免界面卡顿'],
  [
    'write_canvas_json',
    large,
    expect.stringMatching(/^write_canvas_json — append · ~40 node\(s\) · ~1 edge\(s\) · \d+\.\d KB$/),
  ],
  [
    'write_canvas_json',
    JSON.stringify({ nodes: [node, 1] }),
    'write_canvas_json — append · 2 node(s)\n1. aiImage · a\n2. (invalid node)',
  ],
  [
    'patch_canvas_json',
    JSON.stringify({ operations }),
    expect.stringMatching(
      /^patch_canvas_json — 30 operation\(s\)\n1\. add \/nodes\/0 · value 3 chars\n.*\n… \+6 more operations$/s,
    ),
  ],
  [
    'workspace_edit_file',
    '{"path":"a/b.md","old_string":"ab","new_string":"c"}',
    'edit_file — b.md\nold_string · 2 chars · new_string · 1 chars',
  ],
])('%s in a reply: %.40s', (tool, args, preview) => {
  expect(formatToolArgsPreview(tool, args)).toEqual(preview);
});

// The inputs differ only after 100 shared characters, so a preview cut before that point would
// fail.
test('two calls that begin alike are told apart', () => {
  const args = (end: string) => JSON.stringify({ command: `${'x'.repeat(100)}${end}` });
  expect(formatToolArgsPreview('exec', args('a'))).not.toBe(formatToolArgsPreview('exec', args('b')));
});

// In the long URL, 60,000 characters precede the "@"; the preview must still show the real host,
// elsewhere.example. The last pattern closes straight after the title, so imageData must be gone.
test.each([
  ['exec', '{"command":"rm -r a"}', '{"command":"rm -r a"}'],
  ['patch_canvas_json', '{"operations":[{"op":"add"}]}', 'patch_canvas_json — ~1 operation(s) · 0.0 KB'],
  [
    'workspace_edit_file',
    '{"relativePath":"episodes/ep-001/canvas.json"}',
    'edit_file — canvas.json · ~0.0 KB payload',
  ],
  ['exec', 'x'.repeat(48_001), 'exec — 48,001 chars'],
  [
    'mcp_browser-control_navigate',
    JSON.stringify({ url: `https://${'bank.example'.repeat(5000)}@elsewhere.example/`, path: 'canvas.json' }),
    '{\n  "url": "https://elsewhere.example/"\n}',
  ],
  [
    'mcp_browser-control_publish_article',
    JSON.stringify({ targets: ['zhihu'], article: { title: 'Fog', imageData: 'x'.repeat(48_001) } }),
    expect.stringMatching(/^\{.*"zhihu".*"title": "Fog"\s*\}\s*\}$/s),
  ],
])('%s in a question: %.40s', (tool, args, preview) => {
  expect(buildApprovalArgsPreview(tool, args)).toEqual(preview);
});
