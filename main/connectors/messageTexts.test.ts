/*
 * Checks the pure text functions of the connectors: commands are read from chat text, Feishu
 * events become messages or nothing, and replies are cut, split or summed up for a platform. The
 * delay between attempts to reconnect is checked here too. The cases sit mostly at the edges, such
 * as a text of exactly the longest length or a cut through a surrogate pair.
 */
import { expect, test } from 'vitest';
import { parseConnectorCommand } from './commands/parseConnectorCommand';
import { readFeishuMessage } from './feishu/FeishuAdapter';
import { feishuReconnectDelay } from './feishu/FeishuWsTransport';
import { extractConnectorSummary, splitForPlatform, truncateForPlatform } from './messageTexts';

test.each([
  ['/Help', ['help']],
  [' /help@somebot ', ['help']],
  ['/project@somebot list', ['project', 'list']],
  ['/project: bind  2', ['project', 'bind', '2']],
  ['/', undefined],
  ['Make a film /stop', undefined],
])('the words of %s', (text, words) => {
  expect(parseConnectorCommand(text)).toEqual(words);
});

test('a reply is cut to what its platform takes, and never within a sign', () => {
  expect(truncateForPlatform('a'.repeat(4096), 'telegram')).toHaveLength(4096);
  // 20 units are kept back for the mark, so 4096 − 20 = 4076 letters stay.
  expect(truncateForPlatform('a'.repeat(5000), 'telegram')).toBe(`${'a'.repeat(4076)}\n…（已截断）`);
  // The text has 3979 + 60 = 4039 units, over Feishu's 4000. The cut at 3980 falls between the two
  // halves of the first wave, and the lone half is dropped.
  expect(truncateForPlatform(`${'a'.repeat(3979)}${'🌊'.repeat(30)}`, 'feishu')).toBe(
    `${'a'.repeat(3979)}\n…（已截断）`,
  );
});

test('a long list goes out whole, split between its lines', () => {
  const lines = Array.from({ length: 900 }, (_, index) => `${index + 1}. 港口的夜`);
  const parts = splitForPlatform(lines.join('\n'), 'telegram');
  expect(parts.length).toBeGreaterThan(1);
  expect(parts.every((part) => part.length <= 4096)).toBe(true);
  // The line break at each split is swallowed; were it kept, an empty line would turn up here.
  expect(parts.flatMap((part) => part.split('\n'))).toEqual(lines);
});

test('the summary of a reply is the last that it says', () => {
  const said = (content: string) => ({ type: 'text' as const, content });
  expect(extractConnectorSummary({ parts: [said('a'), said(' b '), said(' ')], content: '' })).toBe('b');
  // Taking out the code leaves five line breaks between a and b, which shrink to two.
  expect(extractConnectorSummary({ parts: [said(' ')], content: 'a\n\n\n\n```\ncode\n```\nb' })).toBe(
    'a\n\nb',
  );
});

test('pictures of Feishu, and what cannot be read, are no messages', () => {
  const event = (content: string) => ({
    message: { chat_id: 'oc', content },
    sender: { sender_id: { open_id: 'ou' } },
  });
  expect(readFeishuMessage(event('{"text":" hi "}'), 7)).toMatchObject({
    text: 'hi',
    messageId: '7',
    timestamp: 7,
  });
  // Each post opens with a mention, which does not count as text: with only a picture beside it
  // there is still no message.
  const post = (...pieces: object[]) =>
    JSON.stringify({ title: '', content: [[{ tag: 'at', user_name: 'Tessaloom' }], pieces] });
  const picture = { tag: 'img', image_key: 'a' };
  for (const content of ['{"image_key":"a"}', '{', 'null', post(picture)]) {
    expect(readFeishuMessage(event(content))).toBeUndefined();
  }
  expect(readFeishuMessage(event(post(picture, { tag: 'text', text: ' 做封面 ' })))).toMatchObject({
    text: '做封面',
    isMixed: true,
  });
});

test('Feishu is asked again ever more rarely, at least once a minute', () => {
  // The sixth delay would be 2000 × 2^5 = 64,000 and is held at 60,000.
  expect([1, 2, 3, 4, 5, 6, 40].map(feishuReconnectDelay)).toEqual([
    2000, 4000, 8000, 16_000, 32_000, 60_000, 60_000,
  ]);
});
