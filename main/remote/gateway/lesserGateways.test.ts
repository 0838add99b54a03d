/*
 * Checks the gateway helpers in two ways: pure functions such as `gatewayUrl`, `chooseSize` and
 * `readMadeFile` are called directly, while orders and model lists go through `NewApiService` to a
 * double of the gateway. The doubles run for the whole file; before each test the limits are
 * emptied and the service is made anew. Sizes that `orderAsTaken` has learned outlive that, since
 * they are kept per gateway, model and wish in a map of its module. A test that counts requests
 * therefore needs a model name of its own.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type Doubles, picture, startDoubles } from '../../../tests/doubles';
import { gatewayRoot, gatewayUrl, NewApiService, OrderUnanswered } from '..';
import { chooseSize } from './chooseSize';
import { readMadeFile } from './readMadeFile';

let doubles: Doubles;
let service: NewApiService;
beforeAll(async () => {
  // `readRefusal` warns of each refusal that it reads, and these tests provoke many.
  vi.spyOn(console, 'warn').mockReturnValue();
  doubles = await startDoubles();
});
beforeEach(() => {
  doubles.gateway.limits = {};
  service = new NewApiService(doubles.gateway.url, doubles.gateway.key, { pause: async () => {} });
});
afterAll(() => doubles.stop());

test.each([
  ['https://a.example', 'https://a.example/v1/models'],
  ['https://a.example/v1/', 'https://a.example/v1/models'],
  ['https://v4', 'https://v4/v1/models'],
  ['https://a.example/api/paas/v4/chat/completions', 'https://a.example/api/paas/v4/models'],
  ['https://a.example/api/v3', 'https://a.example/api/v3/models'],
  ['https://a.example/v1beta/openai/', 'https://a.example/v1beta/openai/models'],
  ['https://a.example/openai', 'https://a.example/openai/v1/models'],
])('the models of %s', (address, url) => {
  expect(gatewayUrl(address, '/v1/models')).toBe(url);
  // An address that was already worked out must lead to the same place when it is put in again.
  expect(gatewayUrl(gatewayRoot(gatewayUrl(address, '/v1')), '/v1/models')).toBe(url);
});

// Quoted wishes are left out, and the nearest shape wins: 1280x720 is 1.78 wide to 1 high, so
// 1536x1024 with 1.5 beats the square. Multiples round down: 1080 / 16 is 67.5, and 67 * 16 =
// 1072. A range lists nothing, so one of the usual sizes is taken.
test.each([
  [
    '1280x720',
    "Invalid value: '1280x720'. Supported: '1024x1024', '1536x1024', and '1024x1536'",
    '1536x1024',
  ],
  ['720x1280', 'size must be one of 512*512, 928*1664 and 1664*928', '928*1664'],
  ['1920x1080', 'Width and height must be divisible by 16', '1920x1072'],
  ['1920x1080', '图片宽高必须是 32 的倍数', '1920x1056'],
  ['1080x1920', 'size must be between 512x512 and 2048x2048', '1024x1536'],
  ['1280x720', 'This size is not supported', '1536x1024'],
  ['1024x1024', 'This size is not supported', '1024x1024'],
])('%s after "%s"', (wish, refusal, size) => {
  expect(chooseSize(wish, refusal)).toBe(size);
});

test('a size that is refused is ordered as the service has it, and from then on at once', async () => {
  const { gateway } = doubles;
  gateway.limits = { sizes: ['1024x1024', '1536x1024', '1024x1536'] };
  const order = (fields = {}) =>
    service.orderImage({ prompt: 'sea', size: '1280x720', model: 'image-1', ...fields });
  const sizes = () => gateway.seen({ method: 'POST' }).map(({ json }) => (json as { size: string }).size);
  await order();
  await order();
  // Two orders make three requests: only the first order is refused, and the second begins with
  // the size that was taken.
  expect(sizes()).toEqual(['1280x720', '1536x1024', '1536x1024']);

  // Another model may have other sizes.
  const before = gateway.requests.length;
  const said = (message: string) => ({ status: 400, json: { error: { message } } });
  // Each refusal changes one field, so these two answers lead to three requests. "Bad size" lists
  // no sizes, which leaves the choice to the usual ones.
  gateway.answer({ body: { model: 'image-2' } }, said('Unknown parameter: quality'), said('Bad size'));
  await order({ model: 'image-2', quality: 'high' });
  expect(gateway.requests.slice(before).map(({ json }) => json)).toMatchObject([
    { size: '1280x720', quality: 'high' },
    { size: '1280x720' },
    { size: '1536x1024' },
  ]);
});

// A second order could be paid twice or be refused again. "No faces" speaks of no field that could
// give way, a 403 does not count even though it mentions the size, and after a reset the order may
// have been taken.
test.each([
  ['a refusal of the words', { status: 400, json: { error: { message: 'No faces' } } }],
  ['another status', { status: 403, json: { error: { message: 'No such size' } } }],
  ['a lost answer', { reset: true }],
])('%s leads to no second order', async (model, answer) => {
  // The title of the case serves as the model, so no size learned in another case applies.
  doubles.gateway.answer({ body: { model } }, answer);
  await expect(service.orderImage({ prompt: 'sea', size: '1280x720', model })).rejects.toThrow();
  expect(doubles.gateway.seen({ body: { model } })).toHaveLength(1);
});

test('a medium is read from whichever field, in whichever form', async () => {
  const bytes = await picture('8x8', 'red');
  const letters = bytes.toString('base64');
  const dataUrl = `data:image/png;base64,${letters}`;
  for (const fields of [[letters], [dataUrl], [undefined, dataUrl]]) {
    expect(readMadeFile(...fields)).toEqual({ bytes });
  }
  expect(readMadeFile(null, 'https://a.example/b.png')).toEqual({ url: 'https://a.example/b.png' });
  // The colon keeps the file address from passing as base64, and it is no http address either, so
  // nothing is read from it.
  expect(readMadeFile('', 'file:///etc/passwd', {})).toBeUndefined();
});

// A fault needs both a bad code and words that do not say success. 10000 is not among the good
// codes, but "Success" outweighs it. Such an answer without a picture leaves open what became of
// the order, hence `OrderUnanswered`.
test.each([
  [{ code: 1102, message: 'Balance is too low' }, 'Balance is too low'],
  [{ success: false, message: 'Balance is too low' }, 'Balance is too low'],
  [{ base_resp: { status_code: 1008, status_msg: 'insufficient balance' } }, 'insufficient balance'],
  [{ code: 0, message: 'success', data: [] }, undefined],
  [{ code: 10000, message: 'Success' }, undefined],
])('%j with status 200 is a refusal: %s', async (json, reason) => {
  doubles.gateway.answer({ path: '/v1/images/generations' }, { json });
  const error = await service.orderImage({ prompt: 'x', size: '8x8', model: 'm' }).catch((thrown) => thrown);
  expect(error instanceof OrderUnanswered).toBe(reason === undefined);
  if (reason) expect(error.message).toMatch(new RegExp(`\\(HTTP 200\\): ${reason}$`));
});

// A name stands in for a missing id, and an entry with neither is dropped.
test.each([
  ['a bare list', [{ id: 'a' }, { name: 'b' }, {}]],
  ['another name for it', { models: [{ name: 'a' }, { id: 'b' }] }],
])('models come as %s', async (_, json) => {
  doubles.gateway.answer({ path: '/v1/models' }, { json });
  expect((await service.listModels()).map(({ id }) => id)).toEqual(['a', 'b']);
});
