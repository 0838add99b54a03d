import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { Button, Dialog, useIsMounted } from '../../widgets';
import { nameSome } from './nameSome';

interface Question {
  names: string;
  answer: (mayReplace: boolean) => void;
}

/** Asks before a file takes the place of another one of its name. */
export function useReplaceQuestion(): {
  /** Answers whether these may be replaced. */
  mayReplace: (names: readonly string[]) => Promise<boolean>;
  /** To be shown. */
  question: ReactNode;
} {
  const { t, language } = useTranslation();
  // What is asked meanwhile waits for its turn.
  const [questions, setQuestions] = useState<readonly Question[]>([]);
  const [first] = questions;
  const isMounted = useIsMounted();
  const open = useRef(questions);
  open.current = questions;
  // Whoever leaves the page replaces nothing. What has asked may outlive it, and would wait for ever.
  useEffect(() => () => open.current.forEach(({ answer }) => void answer(false)), []);

  async function mayReplace(names: readonly string[]): Promise<boolean> {
    if (!isMounted.current) return false;
    const list = new Intl.ListFormat(language, { type: 'conjunction' }).format(nameSome(names));
    return new Promise((answer) => setQuestions((others) => [...others, { names: list, answer }]));
  }
  function settle(isAllowed: boolean) {
    first?.answer(isAllowed);
    setQuestions((others) => others.slice(1));
  }

  const question = first && (
    <Dialog
      title={t('assets.sfx.alreadyExistsTitle')}
      width={420}
      onClose={() => settle(false)}
      footer={
        <>
          <Button tone="danger" onClick={() => settle(true)}>
            {t('canvas.mediaPicker.overwrite')}
          </Button>
          <Button onClick={() => settle(false)}>{t('assets.keep')}</Button>
        </>
      }
    >
      <p className="tl-dialog__text">{t('assets.sfx.alreadyExistsMessage', { name: first.names })}</p>
    </Dialog>
  );
  return { mayReplace, question };
}
