/*
 * Shows one effect playing in a dialog, with its facts below and its slug ready to copy in the
 * footer. The entry comes from outside and is not changed here; translated labels and the sample
 * text are derived from it at each render. Beside the picture runs an effect that looks up the
 * linked sound in the cached catalog and plays it through `playPreviewUrl`. That sound is tied to
 * the life of the dialog: closing it, or a change of `sfxId`, ends the playback.
 */
import { Check, Copy, Volume2 } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { type EffectPack, sampleTextOf } from '../../../../common/compositions';
import { useTranslation } from '../../../language';
import { getCachedSfxCatalog } from '../../../stores';
import { Button, Dialog, useCopied } from '../../../widgets';
import { EffectPreviewFrame } from './EffectPreviewFrame';
import { EFFECT_CATEGORY_LABEL_KEYS } from './effectCategories';
import { playPreviewUrl } from './playPreviewUrl';

/** An effect as large as the window allows, with its sound and all that is known of it. */
export function EffectDetailDialog({ entry, onClose }: { entry: EffectPack; onClose: () => void }) {
  const { t } = useTranslation();
  const { name, slug, category, durationHintSec, sfxId } = entry;
  const sampleText = sampleTextOf(entry, t);
  const { isCopied, copy } = useCopied(slug);
  // The three kinds of tags become one list in a fixed order. If all three are empty, the row for
  // tags is left out altogether.
  const tags = [...entry.tags, ...entry.sceneTags, ...entry.emotionTags];
  useLinkedSound(sfxId);
  return (
    <Dialog
      isFlush
      className="effect-detail"
      title={
        <>
          {name}
          <span className="effect-detail__kind">{t(EFFECT_CATEGORY_LABEL_KEYS[category])}</span>
        </>
      }
      onClose={onClose}
      footer={
        <>
          <p className="effect-detail__slug tl-one-line">
            <span>{t('editingLibrary.effects.slug')}</span>
            <code>{slug}</code>
          </p>
          <Button tone="primary" size="large" data-copied={isCopied || undefined} onClick={copy}>
            {isCopied ? <Check size={16} /> : <Copy size={16} />}
            {t(isCopied ? 'editingLibrary.effects.copied' : 'editingLibrary.copySlug')}
          </Button>
        </>
      }
    >
      <div className="effect-preview">
        <EffectPreviewFrame entry={entry} plays />
      </div>
      <dl className="effect-detail__facts">
        {durationHintSec !== undefined && (
          <Fact name={t('editingLibrary.effects.duration')}>
            <span className="tl-figures">
              {t('editingLibrary.effects.durationValue', { seconds: durationHintSec })}
            </span>
          </Fact>
        )}
        {sfxId && (
          <Fact name={t('editingLibrary.effects.linkedSfx')}>
            <Volume2 size={14} />
            <code className="tl-one-line" title={sfxId}>
              {sfxId}
            </code>
          </Fact>
        )}
        <Fact name={t('editingLibrary.effects.sampleText')}>
          <span className="tl-one-line" title={sampleText}>
            {sampleText}
          </span>
        </Fact>
        {tags.length > 0 && (
          <Fact name={t('editingLibrary.effects.tags')}>
            <span className="tl-one-line" title={tags.join(' · ')}>
              {tags.join(' · ')}
            </span>
          </Fact>
        )}
      </dl>
    </Dialog>
  );
}

/**
 * A term with its value. The `div` around the pair is allowed in a `dl` and makes each fact one
 * box to lay out, so this belongs directly inside the list.
 */
function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** The sound of an effect is heard once, for as long as the effect is looked at. */
function useLinkedSound(sfxId: string | undefined): void {
  // Depends on the id alone, so other renders, such as the one after copying the slug, do not
  // start the sound again.
  useEffect(() => {
    if (!sfxId) return;
    // The catalog may arrive after the dialog has closed. Without this flag the sound would then
    // begin with nobody left to stop it.
    let isGone = false;
    let stop: (() => void) | undefined;
    // An id that the catalog lacks, or a sound without a preview, leaves the dialog silent.
    void getCachedSfxCatalog().then((sounds) => {
      const url = sounds.find(({ id }) => id === sfxId)?.previewUrl;
      if (url && !isGone) stop = playPreviewUrl(url);
    });
    // Covers both moments: before the catalog has come the flag keeps the sound from starting, and
    // afterwards `stop` ends it.
    return () => {
      isGone = true;
      stop?.();
    };
  }, [sfxId]);
}
