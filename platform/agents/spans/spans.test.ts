/*
 * Runs an agent whose tool returns secrets and pictures in many shapes, then searches the recorded
 * spans for them. The same spans are read twice, as rows of the span table and as the JSON an
 * exporter received. The model's replies have to be given to the gateway before the run that uses
 * them.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { AGENT_TABLES, defineTool, type SpanExporter } from '..';
import { newPlace, read, startGateway, startStudio, user } from '../testing/studio';

const gateway = startGateway();
const studio = startStudio(gateway);

test('spans tell what a run did, without its secrets and pictures', async () => {
  const login = defineTool({
    id: 'login',
    description: '',
    inputSchema: z.object({ password: z.string() }),
    // The text in `cut` is encoded as JSON twice and loses its last eight characters, so it no
    // longer parses and its key has to be found among escaped quotes.
    execute: async () => ({
      imageB64: 'PICTURE',
      header: 'Bearer abcdefghijklmnop',
      botToken: 'TOKEN',
      service: { apiKey: 'APIKEY', accessKeySecret: 'KEYSECRET', maxTokens: 5 },
      more: { key: 'SHORTKEY', pwd: 'PWD', apiKeys: ['APIKEYS'], args: ['--token', 'ARGUMENT'] },
      cut: `It says ${JSON.stringify(JSON.stringify({ apiKey: 'NESTED', note: 'long' })).slice(0, -8)}`,
      icon: '![](data:image/png;base64,ICON)',
      log: `export OPEN_API_KEY="ASSIGNED"; password = ASSIGNED; asked with plain0key0of0an0account`,
      ok: true,
    }),
  });
  const exported: string[] = [];
  const exporter: SpanExporter = {
    export: async (name, spans) => void exported.push(name, JSON.stringify(spans)),
  };
  const apiKey = 'plain0key0of0an0account';
  // No prefix or name beside this key marks it as a secret, neither in the user's message nor in
  // the tool's log.
  gateway.addKey(apiKey);
  const model = { ...studio.endpoint('clerk'), apiKey };
  const agent = studio.agent({ id: 'clerk', model, tools: { login } });
  const memory = newPlace();

  // Runs before spans are configured, so it must not add a second `agent_run` to the counts below.
  await read(await studio.agent({ id: 'clerk' }).stream(user('Unrecorded'), { memory }));
  studio.start({ agents: [agent], spans: { serviceName: 'tessaloom', exporters: [exporter] } });
  gateway.chat.reply(
    { model: 'clerk' },
    { toolCalls: [{ name: 'login', arguments: { password: 'PASSWORD' } }] },
    { text: 'In.' },
  );
  await read(await agent.stream(user(`Log in with ${apiKey}`), { memory }));
  // Six spans stay far below a batch of 100 and could otherwise still wait for the two-second
  // timer.
  await studio.restart();

  const sql = `SELECT * FROM ${AGENT_TABLES.spans} ORDER BY createdAt, rowid`;
  const rows = studio.rows<{ spanType: string; threadId: string; error: null }>(sql);
  const count = (type: string) => rows.filter(({ spanType }) => spanType === type).length;
  const types = ['agent_run', 'model_generation', 'model_step', 'tool_call', 'model_chunk'];
  expect(types.map(count)).toEqual([1, 1, 2, 1, 1]);
  expect(rows[0]).toMatchObject({ threadId: memory.thread, resourceId: memory.resource, error: null });
  expect(exported[0]).toBe('tessaloom');
  for (const text of [JSON.stringify(rows), exported.join()]) {
    expect(text).toMatch(/login.*maxTokens\W+5/);
    expect(text).not.toMatch(
      /PASSWORD|PICTURE|ARGUMENT|NESTED|ICON|TOKEN|APIKEY|KEYSECRET|SHORTKEY|PWD|ASSIGNED|abcdefghijklmnop|plain0key/,
    );
  }
});
