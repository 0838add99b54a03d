/*
 * Shows the words of a tool under a heading with its title and length, and a button that copies
 * them. A short text is always open under a plain heading; for a longer one the heading is a
 * button that folds and unfolds it. Copying works in either state.
 */
import { Asterisk, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../../language';
import { Button } from '../../../widgets';
import { useCopy } from '../FileActions';
import { toolTitle } from '../read/toolKinds';
import { unwrapText } from '../read/toolRecords';

const SHORT_LINES = 3;

/** What a tool has said, as it said it. A long text is folded. */
export function TextResult({ content, toolName }: { content: string; toolName: string }) {
  const { t, language } = useTranslation();
  const { copy, isCopied } = useCopy();
  const [isOpen, setOpen] = useState(false);
  // Lines, characters and the copied text all go by the unwrapped form, so a quoted JSON string
  // counts without its quotes and with its escaped line breaks as real ones.
  const text = unwrapText(content);
  // Three lines are still short, four are folded. Only line breaks count, so one very long line
  // stays open.
  const isShort = text.split('\n').length <= SHORT_LINES;
  // Built once, since it stands either in a plain block or inside the fold button.
  const heading = (
    <>
      <Asterisk size={14} />
      <b className="tl-one-line">{toolName ? toolTitle(toolName) : t('chat.activity.toolCall')}</b>
      <span className="tl-figures">
        {t('chat.activity.characters', { count: text.length.toLocaleString(language) })}
      </span>
    </>
  );
  return (
    <section className="text-result">
      <header>
        {isShort ? (
          <div className="text-result__head">{heading}</div>
        ) : (
          <button
            type="button"
            className="text-result__head"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {heading}
            <ChevronRight size={14} className="data-card__fold" />
          </button>
        )}
        <Button tone="quiet" onClick={() => copy(text)}>
          {t(isCopied ? 'common.copied' : 'chat.copy')}
        </Button>
      </header>
      {(isShort || isOpen) && <pre>{text}</pre>}
    </section>
  );
}
