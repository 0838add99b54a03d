/*
 * Lists the voices under their categories, with a search, a choice of category and a refresh. A
 * fresh list is asked for once on opening, and nothing here hides the present voices meanwhile.
 * Each render groups the same voices twice: all of them for the filter, and the matching ones for
 * the sections. The rows share one preview, so they agree on which voice plays.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from '../../../language';
import { Pills, useSoundPreview, useVoices } from '../../../panels';
import { useSettingsStore } from '../../../stores';
import { EmptyState } from '../../../widgets';
import { LibraryTools } from '../LibraryTools';
import { useRefresh } from '../useRefresh';
import { groupVoices, inOrderOfLabels, voiceMatchesSearch } from './groupVoices';
import { VoiceRow } from './VoiceRow';
import './sounds.css';

const ALL = 'all';

/** The voices that can speak, to listen to and to name one from. */
export function VoicesBrowser() {
  const { t } = useTranslation();
  // A missing list counts as an empty one, so the groupings below need no check of their own.
  const voices = useVoices() ?? [];
  const { isRefreshing, failure, onRefresh } = useRefresh(useSettingsStore.getState().refreshVoices);
  const preview = useSoundPreview();
  const [search, setSearch] = useState('');
  // What was pressed last, even if that category is gone by now. It isn't reset, so the choice
  // holds again if a later refresh brings the category back.
  const [wished, setCategory] = useState(ALL);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the tab opens
  useEffect(() => void onRefresh(), []);

  const unnamed = t('editingLibrary.voices.uncategorized');
  // Made from all voices and not from the matching ones, so that the options and their numbers
  // stay put while somebody types.
  const categories = inOrderOfLabels(groupVoices(voices, unnamed));
  // A refresh may have taken the chosen one away.
  const category = categories.some(({ label }) => label === wished) ? wished : ALL;
  const term = search.trim().toLowerCase();
  // The search comes before the grouping, so a category without a match gets no heading. These
  // sections aren't sorted by label, unlike the options of the filter.
  const shown = groupVoices(
    voices.filter((voice) => voiceMatchesSearch(voice, term)),
    unnamed,
  ).filter(({ label }) => category === ALL || label === category);
  // Groups of 3 and 2 voices give 5; at 0 the empty state is shown.
  const count = shown.reduce((sum, group) => sum + group.voices.length, 0);
  return (
    <>
      <LibraryTools
        count={t('editingLibrary.voices.resultCount', { count })}
        search={{ label: t('editingLibrary.voices.searchPlaceholder'), value: search, onChange: setSearch }}
        refreshLabel={t('settings.voices.refresh')}
        isHosted
        isRefreshing={isRefreshing}
        failure={failure}
        onRefresh={onRefresh}
      />
      {categories.length > 0 && (
        <div className="library-filters">
          <Pills
            label={t('editingLibrary.voices.filterByCategory')}
            options={[
              { value: ALL, label: t('editingLibrary.voices.allCategories') },
              ...categories.map((group) => ({
                value: group.label,
                label: (
                  <>
                    {group.label} <span className="tl-figures">{group.voices.length}</span>
                  </>
                ),
              })),
            ]}
            value={category}
            onChange={setCategory}
          />
        </div>
      )}
      {count === 0 && <EmptyState title={t('editingLibrary.voices.empty')} />}
      {shown.map((group) => (
        <section key={group.label} className="voice-group">
          <h2>
            {group.label} <span className="tl-figures">{group.voices.length}</span>
          </h2>
          <ul>
            {group.voices.map((voice) => (
              <VoiceRow
                key={voice.id}
                voice={voice}
                isPlaying={preview.playingId === voice.id}
                previewFailed={preview.failedIds.includes(voice.id)}
                onPlayToggle={preview.toggle}
              />
            ))}
          </ul>
        </section>
      ))}
    </>
  );
}
