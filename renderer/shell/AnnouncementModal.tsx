/*
 * Shows a list of announcements one card at a time in a modal dialog, with picture or video,
 * Markdown text and an optional link button. The position in the list and the state of the
 * checkbox live here, while the list itself and the closing belong to the parent. Every way of
 * closing runs through one function, which picks between the parent's two callbacks by the
 * checkbox. Addresses from a card are used only if `isHttpUrl` accepts them.
 */
import { ArrowLeft, ArrowRight, ExternalLink, X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type KeyboardEvent, useState } from 'react';
import ReactMarkdown from 'react-markdown';
import type { Announcement } from '../../common/home';
import { MARKDOWN_DIALECT } from '../../platform/markdown';
import { useTranslation } from '../language';
import { isHttpUrl } from '../stores';
import { Checkbox, IconButton } from '../widgets';
import { AnnouncementVideo } from './AnnouncementVideo';
import './AnnouncementModal.css';

/**
 * Works together with `unwrapDisallowed`: an element that is not listed loses its tag but keeps
 * its text, so a heading comes out as bare words instead of vanishing.
 */
const BODY_ELEMENTS = ['p', 'strong', 'em', 'a', 'ul', 'ol', 'li', 'br'];

interface AnnouncementModalProps {
  cards: readonly Announcement[];
  onClose: () => void;
  /** Closed by a user who wants to see none of these again. */
  onDismissAll: () => void;
}

export function AnnouncementModal({ cards, onClose, onDismissAll }: AnnouncementModalProps) {
  const { t } = useTranslation();
  const [index, setIndex] = useState(0);
  // Follows the checkbox in the footer, not the position among the cards. It is read only on
  // closing, so ticking and unticking has no effect before that.
  const [isLast, setIsLast] = useState(false);
  const card = cards[index];
  // Covers an empty list, and an index beyond the end when the parent passes a shorter one. It has
  // to stay below the hooks, which must run in the same order on each render.
  if (!card) return null;
  const close = isLast ? onDismissAll : onClose;
  // Stops at both ends instead of wrapping. With three cards, a step on from index 2 asks for 3
  // and gets 2, and a step back from 0 asks for -1 and gets 0. The arrow keys rely on this, as
  // they do not check the ends themselves.
  const show = (next: number) => setIndex(Math.min(cards.length - 1, Math.max(0, next)));

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'ArrowLeft') show(index - 1);
    if (event.key === 'ArrowRight') show(index + 1);
  }

  // The dialog is open for as long as it is rendered, so it goes only when the parent stops
  // rendering it. Escape arrives through `onOpenChange`; a press outside is held back below and
  // leaves the dialog open.
  return (
    <Radix.Root open onOpenChange={(open) => !open && close()}>
      <Radix.Portal>
        <Radix.Overlay className="tl-dialog__scrim">
          <Radix.Content
            className="tl-dialog announcement"
            aria-label="Announcement"
            aria-describedby={undefined}
            onOpenAutoFocus={(event) => {
              // Keeps Radix from focusing the first control, and puts the focus on the dialog
              // itself. From there the arrow keys reach `onKeyDown` at once.
              event.preventDefault();
              (event.target as HTMLElement).focus();
            }}
            onKeyDown={onKeyDown}
            onPointerDownOutside={(event) => event.preventDefault()}
          >
            <header className="tl-dialog__head">
              <Radix.Title className="tl-dialog__title">{card.title}</Radix.Title>
              <IconButton label={t('common.close')} onClick={close}>
                <X size={16} />
              </IconButton>
            </header>
            <div className="tl-dialog__body">
              {isHttpUrl(card.media_url) &&
                (card.type === 'video' ? (
                  <AnnouncementVideo key={card.id} src={card.media_url} title={card.title} />
                ) : (
                  <img key={card.id} className="announcement__media" src={card.media_url} alt={card.title} />
                ))}
              {card.body && <AnnouncementBody markdown={card.body} />}
            </div>
            <footer className="tl-dialog__foot announcement__foot">
              <Checkbox checked={isLast} onChange={setIsLast} label={t('announcement.neverAgain')} />
              {cards.length > 1 && (
                <nav className="announcement__pages">
                  <IconButton
                    label={t('common.previous')}
                    disabled={index === 0}
                    onClick={() => show(index - 1)}
                  >
                    <ArrowLeft size={16} />
                  </IconButton>
                  {cards.map(({ id }, at) => (
                    <i key={id} className={at === index ? 'announcement__dot--current' : undefined} />
                  ))}
                  <IconButton
                    label={t('common.next')}
                    disabled={index === cards.length - 1}
                    onClick={() => show(index + 1)}
                  >
                    <ArrowRight size={16} />
                  </IconButton>
                </nav>
              )}
              {card.action_label && isHttpUrl(card.action_url) && (
                <a
                  className="tl-button tl-button--primary"
                  href={card.action_url}
                  target="_blank"
                  rel="noreferrer"
                >
                  {card.action_label}
                  <ExternalLink size={16} />
                </a>
              )}
            </footer>
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** The text comes from outside: only plain elements, and links only to the web. */
function AnnouncementBody({ markdown }: { markdown: string }) {
  return (
    <div className="announcement__body">
      <ReactMarkdown
        remarkPlugins={MARKDOWN_DIALECT}
        allowedElements={BODY_ELEMENTS}
        unwrapDisallowed
        urlTransform={(url) => (isHttpUrl(url) ? url : '')}
        components={{
          // An address that `urlTransform` refused arrives here as an empty string. Its words then
          // stay as plain text, since an anchor with an empty `href` would lead to the current
          // page.
          a: ({ href, children }) =>
            href ? (
              <a href={href} target="_blank" rel="noreferrer">
                {children}
              </a>
            ) : (
              <span>{children}</span>
            ),
        }}
      >
        {markdown}
      </ReactMarkdown>
    </div>
  );
}
