// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { toolSentence } from './toolSentence';

test.each([
  ['navigate', { url: 'https://mail.example.com:8443/in?box=https://bank.example' }, 'mail.example.com:8443'],
  [
    'publish_article',
    { targets: ['zhihu'], article: { title: '夜里的港口' } },
    '“夜里的港口” as a draft on Zhihu',
  ],
  [
    'publish_article',
    { targets: ['bilibili', 'elsewhere'], mode: 'direct', article: { title: '夜里的港口' } },
    '“夜里的港口” on Bilibili and elsewhere, where everybody can read it',
  ],
])('the user reads what %s will do in his browser', (tool, args, told) => {
  const sentence = toolSentence(`mcp_browser-control_${tool}`, JSON.stringify(args));
  expect(sentence).toContain(told);
  expect(sentence).not.toContain('bank.example');
});
