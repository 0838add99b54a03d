import { expect, test } from 'vitest';
import { mapSecretTexts, parseMcpArgs } from './toolServerTexts';

test.each([
  ['["--port", 8080]', ['--port', '8080']],
  [' a   b ', ['a', 'b']],
  ['', []],
  ['{"a":1}', ['{"a":1}']],
  ['"/home/ann/My Films" --as=\'two words\'', ['/home/ann/My Films', '--as=two words']],
  ['"C:\\My Films\\" D:\\x ""', ['C:\\My Films\\', 'D:\\x', '']],
])('the arguments %j', (text, args) => {
  expect(parseMcpArgs(text)).toEqual(args);
});

test.each([
  ['-y @db/server postgres://anna:p4ss@host/db', ['-y', '@db/server', '*']],
  ['["--header", "Authorization: Bearer 4f8a-23cd-99", "--port", 80]', ['--header', '*', '--port', '80']],
  ['--api-key 4f8a23 --token=4f8a23 __KEYCHAIN__:7', ['--api-key', '*', '*', '*']],
  ['-token 4f8a23 -y 4f8a23', ['-token', '*', '-y', '4f8a23']],
  ['--key-file /home/anna/key.json  --verbose', undefined],
  ['', undefined],
])('of the arguments %j only the secrets are replaced', (args, mapped) => {
  const server = { command: 'https://host/mcp?api_key=4f8a23', args };
  expect(mapSecretTexts(server, () => '*')).toEqual({
    command: '*',
    args: mapped ? JSON.stringify(mapped) : args,
  });
  expect(mapSecretTexts({ ...server, command: 'npx' }, () => '*').command).toBe('npx');
});
