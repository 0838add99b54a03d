// xhs_search_notes.js: the notes that a search finds.
const PARAMS = {
  keyword: '',
  source: 'web_explore_feed',
  filters: {},
  wait_timeout_ms: 12000,
  apply_filters: false,
  include_raw: false,
};

/** As many as a collection takes. */
const MOST = 100;
const FILTER_BUTTON = '.filter';
const FILTER_CHOICES = '.filter-panel .tags, .filters-wrapper .tags';

async function applyFilters(wishes) {
  const button = await waitFor(() => document.querySelector(FILTER_BUTTON));
  if (!button) return;
  for (const wish of wishes) {
    // The panel opens under the pointer.
    for (const event of ['mouseenter', 'mouseover']) {
      button.dispatchEvent(new MouseEvent(event, { bubbles: event === 'mouseover' }));
    }
    button.click();
    const find = () =>
      [...document.querySelectorAll(FILTER_CHOICES)].find((tag) => tag.textContent.trim() === wish);
    const choice = await waitFor(find, 2000);
    // The site offers other filters for some searches.
    if (!choice) continue;
    choice.click();
    await sleep(1200);
  }
}

return answer(async () => {
  const { keyword, filters, apply_filters, wait_timeout_ms } = PARAMS;
  if (!keyword.trim()) stop(NO_INPUT);
  if (apply_filters) await applyFilters(Object.values(filters).filter(Boolean));
  return readList(MOST, wait_timeout_ms);
});
