/*
 * Checks that each platform's name equals the Chinese translation under its id, since both lists
 * keep one order.
 */
import { expect, test } from 'vitest';
import { translate } from '../../../../common/text';
import { PUBLISHING_PLATFORMS } from './platforms';

test('the user is asked about each platform by its name', () => {
  const names = PUBLISHING_PLATFORMS.map(({ id }) => translate('zh', `publishing.platformNames.${id}`));
  expect(names).toEqual(PUBLISHING_PLATFORMS.map(({ name }) => name));
});
