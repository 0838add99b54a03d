import { useEffect, useRef, useState } from 'react';
import type { SfxMatch } from '../../../common/sounds';
import { useTranslation } from '../../language';
import { Button, joinClassNames, Notice } from '../../widgets';
import { FormLabel } from '../fields';
import { SfxCatalogPickerModal } from './SfxCatalogPickerModal';
import { SfxChoices } from './SfxChoices';
import { useSoundPreview } from './useSoundPreview';
import './SfxRecommendations.css';

interface SfxRecommendationsProps {
  matches: readonly SfxMatch[];
  isLoading: boolean;
  /** What was looked for. */
  query: string;
  /** A new sound was wished for although there are some: the user is asked to listen first. */
  isAsking: boolean;
  /** Throws when the sound cannot be used. */
  onAdopt(entryId: string): Promise<void>;
  /** Has a new sound made all the same. */
  onContinueAi(): void;
}

/** What the sound library already has for a description, and the way to the rest of it. */
export function SfxRecommendations(props: SfxRecommendationsProps) {
  const { matches, isLoading, query, isAsking, onAdopt, onContinueAi } = props;
  const { t } = useTranslation();
  const preview = useSoundPreview();
  const [isBrowsing, setBrowsing] = useState(false);
  const block = useRef<HTMLElement>(null);
  useEffect(() => {
    if (isAsking) block.current?.scrollIntoView({ block: 'nearest' });
  }, [isAsking]);
  return (
    <section ref={block} className={joinClassNames('sfx-matches', isAsking && 'sfx-matches--asking')}>
      <FormLabel
        aside={
          <button type="button" className="form-label__link" onClick={() => setBrowsing(true)}>
            {t('canvas.aiSfx.viewMore')}
          </button>
        }
      >
        {t('canvas.aiSfx.catalogRecommendations')}
      </FormLabel>
      {isAsking && <Notice>{t('canvas.aiSfx.generateConfirmHint')}</Notice>}
      <div aria-busy={isLoading}>
        <SfxChoices entries={matches.map(({ entry }) => entry)} preview={preview} onAdopt={onAdopt} />
        {matches.length === 0 && query.trim() && (
          <p className="sfx-matches__none">
            {t(isLoading ? 'common.loading' : 'canvas.aiSfx.noRecommendations')}
          </p>
        )}
      </div>
      {isAsking && <Button onClick={onContinueAi}>{t('canvas.aiSfx.continueAiGenerate')}</Button>}
      {isBrowsing && (
        <SfxCatalogPickerModal initialQuery={query} onAdopt={onAdopt} onClose={() => setBrowsing(false)} />
      )}
    </section>
  );
}
