/*
 * Edits the ad filter for inspirations: a switch for the filter and the user's own list of
 * keywords. Both are read from the settings through adFilterOrDefault, so the section works when
 * no filter has been stored yet, and both are written back through change. A keyword being typed
 * is kept apart in local state until the form is submitted and withKeyword accepts it.
 */
import { useState } from 'react';
import { useTranslation } from '../../language';
import { Button, Input, ShieldIcon, Switch } from '../../widgets';
import { Card } from '../Card';
import { TagList } from '../TagList';
import { adFilterOrDefault, MAX_KEYWORD_LENGTH, withKeyword } from './adFilter';
import type { SectionProps } from './SectionProps';
import './InspirationAdFilterSection.css';

export function InspirationAdFilterSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  const [typed, setTyped] = useState('');
  const { enabled, customKeywords } = adFilterOrDefault(localSettings);

  // Fills in the defaults before laying the changed fields over them, so the first edit stores a
  // complete filter. Switching it off, for instance, passes { enabled: false } and leaves
  // customKeywords as they were.
  function change(fields: Partial<ReturnType<typeof adFilterOrDefault>>) {
    setLocalSettings((settings) => ({
      ...settings,
      inspirationAdFilter: { ...adFilterOrDefault(settings), ...fields },
    }));
  }

  function add() {
    const keywords = withKeyword(customKeywords, typed);
    // No list back means that the keyword was not taken; the typed text then stays in the field
    // and can be corrected.
    if (!keywords) return;
    change({ customKeywords: keywords });
    setTyped('');
  }

  return (
    <>
      <Card
        icon={<ShieldIcon />}
        title={t('settings.inspirationAdFilter.enabled')}
        action={
          <Switch
            label={t('settings.inspirationAdFilter.enabled')}
            checked={enabled}
            onChange={(next) => change({ enabled: next })}
          />
        }
      />
      <Card
        icon={<ShieldIcon />}
        title={t('settings.inspirationAdFilter.customKeywords')}
        text={t('settings.inspirationAdFilter.builtinNote')}
      >
        <TagList
          tags={customKeywords}
          onRemove={(removed) =>
            change({ customKeywords: customKeywords.filter((keyword) => keyword !== removed) })
          }
        />
        <form
          className="ad-filter__new"
          onSubmit={(event) => {
            // Enter and the button both submit the form, and the browser's own submit would load
            // the page anew.
            event.preventDefault();
            add();
          }}
        >
          <Input
            aria-label={t('settings.inspirationAdFilter.customKeywords')}
            maxLength={MAX_KEYWORD_LENGTH}
            value={typed}
            placeholder={t('settings.inspirationAdFilter.keywordPlaceholder')}
            onChange={(event) => setTyped(event.target.value)}
          />
          <Button type="submit" size="large">
            {t('settings.inspirationAdFilter.addKeyword')}
          </Button>
        </form>
      </Card>
    </>
  );
}
