// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { SfxCatalogEntry } from '../../../../common/sounds';
import { installTestBridge } from '../../../installTestBridge';
import { setUiLanguage } from '../../../language';
import { renderForTest } from '../../../renderForTest';
import { UserSfxForm } from './UserSfxForm';

// Each length breaks a plain number field in its own way: 2.345 lies between tenths, 0.04 is below
// the usual minimum of 0.1, and 754.2 is above the usual maximum of 600. The form has to widen its
// limits for them, or validation would hold back the submit.
test.each([2.345, 0.04, 754.2])('a sound of %d s can be renamed', async (durationSeconds) => {
  setUiLanguage('en');
  installTestBridge({ 'sfx:listCategories': [] });
  const entry = {
    name: 'Boom',
    promptExamples: ['boom'],
    aliases: [],
    tags: [],
    license: '',
    categoryId: 'x',
  };
  const onSubmit = vi.fn();
  const shown = await renderForTest(
    <UserSfxForm
      mode="edit"
      initial={{ ...entry, durationSeconds } as unknown as SfxCatalogEntry}
      onSubmit={onSubmit}
      onCancel={() => {}}
    />,
  );
  await shown.type(shown.container.querySelector('input')!, ' Bang ');
  await shown.click(shown.button('Save'));
  // Expects the blanks around the typed name to be gone and the length to come back unrounded.
  expect(onSubmit).toHaveBeenCalledWith(expect.objectContaining({ name: 'Bang', durationSeconds }));
  await shown.close();
});
