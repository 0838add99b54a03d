// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { CollectActions } from './CollectActions';
import { useDouyinDownloadStore } from './collectStores';

// Third column is the first word of the tooltip on the success count. Only an export path ending
// in `download-result.json` leads to `awemes.json`; with `73_comments.json`, or no path at all,
// the `title` attribute is absent and `titleOf` gives undefined.
test.each([
  ['posts', 'download-result.json', 'awemes.json'],
  ['a live room', undefined, undefined],
  ['the comments of a post', '73_comments.json', undefined],
])(
  'after %s the window names the lists that are there, and why something failed',
  async (_, exportPath, list) => {
    setUiLanguage('en');
    installTestBridge({});
    const downloaded = [{ awemeId: '42', title: 'Night', paths: ['/x/Night.mp4'] }];
    const failed = [{ awemeId: '43', error: 'FLV_URL_NOT_FOUND' }];
    const result = { success: false, downloaded, failed, skipped: 0, exportPath };
    // The state is written straight into the store, so no download has to run.
    useDouyinDownloadStore.setState({ status: 'done', job: { ids: ['42', '43'], directory: '/x', result } });
    const { container } = await renderForTest(<CollectActions platform="douyin" />);
    const titleOf = (part: string) =>
      container.querySelector(`.collect-outcome ${part}`)?.getAttribute('title');
    expect(titleOf('[data-good]')?.split(' ')[0]).toBe(list);
    // The raw error code must have gone through `explainCollectError` before it reaches the
    // tooltip.
    expect(titleOf('[data-bad]')).not.toContain('FLV_URL');
  },
);
