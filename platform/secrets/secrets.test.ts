import { expect, test } from 'vitest';
import { hideMember, hideSecrets, maskSecrets, rememberSecret } from '.';

/** The text as it stands in JSON in JSON in JSON. */
const inJson = (text: string, depth: number): string =>
  depth === 0 ? text : inJson(JSON.stringify({ text }), depth - 1);

const settings = {
  openaiKey: 'Hush1',
  apiKeys: ['Hush2', 'Hush3'],
  tokens: { a: 'Hush"4' },
  pwd: 'Hush\\',
  n: 5,
};

test.each([
  JSON.stringify(settings),
  JSON.stringify(settings, null, 2),
  `The file holds ${JSON.stringify(settings)}, it says.`,
  `{ openaiKey: 'Hush1', apiKeys: [ 'Hush2', "Hush'3" ], credentials: { user: 'Hush' } }`,
  `"key": "Hush", 'client_secret' => 'Hush', "authorization":"Hush of mine"`,
  `API_KEY=Hush\nexport API_KEYS="Hush Hush"\nOPENAI_KEY='Hush Hush'\nDB_PASSWORD = Hush&Hush;Hush\nMAIL_PASS=Hush`,
  'API_KEY: Hush\nservice:\n  accessTokens: Hush # mine\n  pass_phrase: Hush',
  'serve --api-key Hush --token=Hush --password "Hush Hush"',
  `["serve","--api-key","Hush"]`,
  'GET /?key=Hush&page=2 HTTP/1.1\nX-Api-Key: Hush\nAuthorization: Basic SHVzaDpIdXNo\nCookie: a=Hush; b=Hush',
  `curl -H "Authorization: Token Hush" -H 'Authorization: Bearer Hush'`,
  'postgres://anna:Hush@db.example/films, redis://:Hush:Hush@cache.example',
  'https://files.example/a.mp4?Expires=17&Signature=Hush%3D&OSSAccessKeyId=Hush',
  '-----BEGIN RSA PRIVATE KEY-----\nHush\nHush\n-----END RSA PRIVATE KEY-----',
  '密码：Hush',
  '[{"name":"X-Api-Key","value":"Hush"},\n{"name": "MAIL_PASS",\n "value": "Hush Hush"}]',
])('no secret is left in %j, however deep it is quoted and wherever it is cut off', (text) => {
  for (const depth of [0, 1, 2, 3]) {
    const quoted = inJson(text, depth);
    for (let length = quoted.length; length > 0; length--) {
      const cut = quoted.slice(0, length);
      expect(hideSecrets(cut), cut).not.toMatch(/Hu|SHV/);
      if (depth < 2) expect(hideSecrets(inJson(cut, 1))).not.toMatch(/Hu|SHV/);
    }
    const hidden = hideSecrets(quoted);
    expect(hidden).toBe(inJson(hideSecrets(text), depth));
    expect(hideSecrets(hidden)).toBe(hidden);
  }
});

test.each([
  '{"totalTokens":5200,"maxTokens":"4096","tokens":{"input":12,"output":30},"cached":true}',
  'promptTokens: 1200, messageTokens: 30; max_tokens=4096&temperature=1 --max-tokens 500',
  `key: the hero's key. Key: "the hero's key". The secret: she never left. Token: a sign of love.`,
  '@keyframes turn { from { top: 0 } } .monkey: turkey; keyboard: on',
  'All tests pass: 5 of 5. Pass: "first", bypass=on',
  'The token expired. An API key is missing. Password reset. Cookies are delicious; basic understanding',
  `if (event.key === 'Enter' && !event.ctrlKey) items.map((key) => key.name); <li key={item.id}>`,
  '`apiKey`: empty by default. Allowed keys: `duration`, `bpm`. `key`: `toKey` of the id',
  'const key = toKey(id); login({ apiKey: settings.apiKey, token: await getToken() })',
  '[{"name":"Shot 1","value":"a key"}]',
  `<Row key={\`\${id}/\${at}\`} />`,
  'interface Login { apiKey: string; token?: string; password: undefined }',
  '{"publicKey":"abc","labelKey":"menu.file","agentKey":"writer","cacheKey":"a/b","designTokens":["red"]}',
  'https://films.example:8080/a@b?page=2, mailto:anna@films.example, 12:30@noon, 16:9',
  '-----BEGIN PUBLIC KEY-----\nMIIB\n-----END PUBLIC KEY-----',
])('%s stays readable', (text) => {
  expect(hideSecrets(text)).toBe(text);
  expect(hideSecrets(inJson(text, 2))).toBe(inJson(text, 2));
});

test.each([
  ['apiKeys', ['a'], '***'],
  ['credentials', { user: { name: 'a' } }, '***'],
  ['tokens', { input: 5, output: 7 }, { input: 5, output: 7 }],
  ['key', 5, 5],
  ['password', 1234, '***'],
  ['args', ['--api-key', 'a', '--max-tokens', '5', 'b'], ['--api-key', '***', '--max-tokens', '5', 'b']],
  ['hasToken', true, true],
  ['title', 'a', 'a'],
])('the member %s: %j is shown as %j', (name, value, shown) => {
  expect(hideMember(name, value)).toEqual(shown);
});

// In quadratic time each of these would take minutes.
test.each([
  ['key', ' ', ''],
  ['', 'key:{', ''],
  ['', '"keys":["abc', ''],
  ['', 'cookie: a ', ''],
  ['', '"name":"key","value":', ''],
  ['', 'token: "a b\\"', ''],
  ['pwd="', '\\', '"'],
  ['', '://a:', ''],
  ['', 'eyJabcdefgh-', ''],
  ['', '-----BEGIN PRIVATE KEY-----', ''],
])('a long text of %j and many %j is no burden', (head, part, tail) => {
  const text = head + part.repeat(500_000 / part.length) + tail;
  expect(maskSecrets(text)).not.toBe('');
});

test('a secret that the program knows is hidden whatever it looks like, unless it may be a plain word', () => {
  for (const secret of ['Bearer open-sesame', 'none', '']) rememberSecret(secret);
  expect(hideSecrets('asked with open-sesame by none')).toBe('asked with *** by none');
});

test.each([
  ['key sk-abcd1234efgh!', 'key sk-a...efgh!'],
  ['RH-12345678', 'RH-1...5678'],
  ['task 123e4567-e89b-12d3-a456-426614174000 ended', 'task 123e...4000 ended'],
  ['/bot123456789:AAHdqTcvCH1vGWJxfSeofSAs0K5PALDsaw/getMe', '/bot123456789:AAHd...Dsaw/getMe'],
  ['https://www.example-of-a-long-name-2024.com/', 'https://www.example-of-a-long-name-2024.com/'],
  ['internationalization-of-texts', 'internationalization-of-texts'], // no digit
  ['short sk-abc', 'short sk-abc'],
  ["{ apiKey: 'sk-abcdefgh12345678' }", "{ apiKey: 'sk-a...5678' }"], // tells which one it was
])('in a log, %s', (text, masked) => {
  expect(maskSecrets(text)).toBe(masked);
  expect(maskSecrets(masked)).toBe(masked);
});
