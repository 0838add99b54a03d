/*
 * Checks how the observer's model id is chosen, and that a memory built once follows later changes
 * of model and endpoint. The second test talks to a scripted gateway, and its steps depend on
 * their order: the observer's settings belong to the module, so each step starts from what the one
 * before it left.
 */
import { expect, onTestFinished, test } from 'vitest';
import { createAgentRuntime, createMemory } from '../../platform/agents';
import { newPlace, read, Studio, startGateway, until, user } from '../../platform/agents/testing/studio';
import {
  buildMemoryOptions,
  resolveObserverModelId,
  setObserverModelEndpoint,
  setObserverModelId,
} from './memoryOptions';

const gateway = startGateway();

// A provider in the id does not count as the prefix: openai/gpt-4o becomes custom/openai/gpt-4o.
// With neither model given only the bare prefix is left.
test.each([
  [' gpt-4o ', 'chat', 'custom/gpt-4o'],
  ['custom/gpt-4o', '', 'custom/gpt-4o'],
  ['  ', 'openai/gpt-4o', 'custom/openai/gpt-4o'],
  ['', '', 'custom/'],
])('the observer model of %j and the chat model %j', (model, chatModel, id) => {
  expect(resolveObserverModelId(model, chatModel)).toBe(id);
});

test('a memory condenses with the model that is set by now, none with half an endpoint', async () => {
  const studio = new Studio(gateway);
  onTestFinished(() => studio.stop());
  const options = buildMemoryOptions();
  const memory = createMemory({ storage: studio.memory.storage, options });
  const runtime = createAgentRuntime({ agents: {}, workflows: {}, tools: {}, memory });
  const reader = studio.agent({ id: 'reader', memory });
  const chat = async (answer: string) => {
    gateway.chat.reply({ model: 'reader' }, { text: answer });
    await read(await reader.stream(user('word '.repeat(15_000)), { memory: newPlace() }));
  };

  setObserverModelEndpoint(`${gateway.url}/v1/`, gateway.key);
  // This resolves to the bare prefix, which the setter ignores, so the endpoint alone is set for
  // the first chat.
  setObserverModelId(resolveObserverModelId());
  await chat('No observer has a name yet.');
  setObserverModelId(resolveObserverModelId('watcher'));
  setObserverModelId(resolveObserverModelId());
  // A blank key is trimmed to nothing, so model() answers the bare id instead of an object with
  // url and key.
  setObserverModelEndpoint(gateway.url, ' ');
  expect(options.observationalMemory.model()).toBe('custom/watcher');
  await chat('The key is missing.');

  setObserverModelEndpoint(` ${gateway.url}/ `, gateway.key);
  gateway.chat.reply({ model: 'watcher' }, { text: 'Much was said.' });
  await chat('Now it can.');
  await until(() => gateway.asked('watcher').length > 0, 'the thread was condensed');
  expect(gateway.asked('watcher')[0]?.messages[0]?.content).toContain('storyboard.md');
  // Three chats and one condensing: the first two chats sent the gateway nothing for an observer.
  expect(gateway.requests).toHaveLength(4);

  // Another runtime over the same storage does not end with this one.
  await runtime.shutdown();
  const run = await studio.agent({ id: 'neighbour' }).stream(user('Hi'));
  expect(await run.answer()).toEqual({ text: '好的。', end: 'whole' });
});
