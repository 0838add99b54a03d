/*
 * Lets the user type a caption and asks the font store which of its characters are missing. The
 * text and the chosen font are kept in `GlyphCheck`, whereas the running state, the result and the
 * error live in the store. `GlyphCheck` starts the check and `GlyphResult` reads its outcome from
 * there, so nothing is passed between the two.
 */
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../../language';
import { useFontCatalogStore } from '../../../stores';
import { Button, Select, TextArea } from '../../../widgets';

/** Finds the characters of a caption that the shipped fonts lack. */
export function GlyphCheck() {
  const { t } = useTranslation();
  // Closing the panel removes its fields, but the text and the font are kept here, outside the
  // panel, and are there again when it opens.
  const [isOpen, setOpen] = useState(false);
  const [text, setText] = useState('');
  // Until a font is picked, the check is called with undefined in place of an id, which stands for
  // the choice of any font.
  const [fontId, setFontId] = useState('');
  const { entries, glyphChecking, checkGlyphs } = useFontCatalogStore();
  return (
    <section className="glyph-check">
      <button
        type="button"
        className="glyph-check__toggle"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <b>{t('settings.fonts.glyphCheckTitle')}</b>
        <span>{t('editingLibrary.fonts.glyphHint')}</span>
        {isOpen ? <ChevronDown size={16} /> : <ChevronUp size={16} />}
      </button>
      {isOpen && (
        <div className="glyph-check__panel">
          <p>{t('settings.fonts.glyphCheckDesc')}</p>
          <TextArea
            rows={3}
            value={text}
            aria-label={t('settings.fonts.glyphCheckInput')}
            placeholder={t('settings.fonts.glyphCheckPlaceholder')}
            onChange={({ target }) => setText(target.value)}
          />
          <div className="glyph-check__side">
            <Select
              label={t('settings.fonts.glyphCheckFont')}
              value={fontId}
              options={[
                { value: '', label: t('settings.fonts.glyphCheckAnyFont') },
                ...entries.map((entry) => ({ value: entry.fontId, label: entry.displayName })),
              ]}
              onChange={setFontId}
            />
            <Button
              size="large"
              disabled={glyphChecking || !text.trim()}
              onClick={() => checkGlyphs(text, fontId || undefined)}
            >
              {t(glyphChecking ? 'settings.fonts.glyphChecking' : 'settings.fonts.glyphCheckRun')}
            </Button>
            <GlyphResult />
          </div>
        </div>
      )}
    </section>
  );
}

/**
 * Has no props and draws whatever the store holds, so it can be taken out with the panel and show
 * the same outcome when it returns.
 */
function GlyphResult() {
  const { t } = useTranslation();
  const { glyphCheck, glyphError } = useFontCatalogStore();
  // An error comes before any result, so a result that is still in the store is not shown as the
  // answer to a check that failed.
  if (glyphError) {
    return (
      <p className="glyph-check__result" data-tone="danger" role="alert">
        {glyphError}
      </p>
    );
  }
  // Before the first check there is neither an error nor a result, and nothing is drawn.
  if (!glyphCheck) return null;
  // `missing` decides between the two messages: empty means that every character was found,
  // otherwise its length is the count and its members are joined into one string. The advice on
  // the full font is added just when something is missing, and the note that it is ready only if
  // it is installed and not needed.
  const { missing, needsFullFont, fullFontInstalled } = glyphCheck;
  return (
    <p className="glyph-check__result" data-tone={needsFullFont ? 'warning' : undefined} role="status">
      {missing.length === 0 ? (
        t('settings.fonts.glyphCheckOk')
      ) : (
        <>
          <span>{t('settings.fonts.glyphCheckMissing', { count: missing.length })}</span>
          <strong>{missing.join('')}</strong>
          {needsFullFont && <span>{t('settings.fonts.glyphCheckRecommendFull')}</span>}
          {!needsFullFont && fullFontInstalled && <span>{t('settings.fonts.glyphCheckFullReady')}</span>}
        </>
      )}
    </p>
  );
}
