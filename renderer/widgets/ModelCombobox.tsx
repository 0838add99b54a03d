/*
 * Lets the user type a model id freely or pick one from a popover list of the catalog. The field
 * is controlled: each change goes out through `onChange` and comes back as `value`, while this
 * component keeps just whether the list is open, which row is marked and whether the field was
 * emptied. The focus stays in the field throughout, so its key handler moves the mark and
 * assistive technology follows it by the id of the marked row. Typing marks the best match but
 * doesn't choose it; Enter or a click does.
 */
import { ChevronDown, ChevronUp } from 'lucide-react';
import { Popover } from 'radix-ui';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import type { ModelCatalogEntry } from '../../common/settings';
import { type t as translate, useTranslation } from '../language';
import { Input } from './Field';
import { joinClassNames } from './joinClassNames';
import { RowsInSight } from './RowsInSight';
import { Badge } from './Status';
import { Tooltip } from './Tooltip';
import './Menu.css';
import './ModelCombobox.css';

/** With a line of description. */
const ROW_HEIGHT = 72;

interface ModelComboboxProps {
  value: string;
  onChange: (modelId: string) => void;
  /** Shown in this order. Any other id may be typed. */
  models: readonly ModelCatalogEntry[];
  loading?: boolean;
  label: string;
}

/** A tag that the catalog has not told us of yet stands for itself. */
export function modelTagLabel(tag: string, t: typeof translate): string {
  return t(`settings.models.tags.${tag}`, tag);
}

/** A field for the id of a model, with the catalog at hand. */
export function ModelCombobox({ value, onChange, models, loading, label }: ModelComboboxProps) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const [marked, setMarked] = useState(-1);
  /** An empty choice may show a default, which must not come back while the user is about to type another id. */
  const [isEmptied, setIsEmptied] = useState(false);
  // Holds the field and its toggle, to tell presses on them from presses elsewhere.
  const box = useRef<HTMLDivElement>(null);
  const listId = useId();
  // This return has to stay below the hooks, which React needs in the same order whether the
  // catalog is loading or not.
  if (loading) return <Input disabled aria-label={label} placeholder={t('settings.models.loading')} />;

  const hasList = models.length > 0;
  // Undefined for an id that the catalog doesn't list, and then no name is laid beside the id.
  const name = isEmptied ? undefined : models.find(({ id }) => id === value)?.displayName;

  // With an empty catalog the list stays closed and the field is a plain input. The mark goes to
  // the current value, or to -1 if it isn't listed.
  function open(next: boolean) {
    setIsOpen(next && hasList);
    setMarked(models.findIndex(({ id }) => id === value));
  }

  // Takes typed and chosen ids alike. If an empty id makes the owner pass a default as `value`,
  // the field still shows nothing until something is typed or the focus leaves; the default
  // appears just as placeholder.
  function change(id: string) {
    setIsEmptied(!id);
    onChange(id);
  }

  function choose(id: string) {
    change(id);
    setIsOpen(false);
  }

  function steer(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to it and must not choose a
    // model.
    if (event.nativeEvent.isComposing) return;
    // Undefined for keys other than the two arrows, which then fall through to the check for
    // Enter.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step && hasList) {
      event.preventDefault();
      // Wraps around at both ends: among 10 models, down from 9 gives 10 % 10 = 0, and up from 0
      // gives 9 % 10 = 9.
      if (isOpen) setMarked((marked + step + models.length) % models.length);
      else open(true);
    } else if (event.key === 'Enter' && isOpen && models[marked]) {
      // Enter is kept from doing anything else, such as submitting a form, when it picks a row.
      // With the list closed or nothing marked it passes through, and the typed id stands as it
      // is.
      event.preventDefault();
      choose(models[marked].id);
    }
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Anchor asChild>
        <div ref={box} className="model-combobox" data-named={Boolean(name)}>
          <Input
            role="combobox"
            aria-label={label}
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-activedescendant={isOpen && marked >= 0 ? `${listId}-${marked}` : undefined}
            spellCheck={false}
            autoComplete="off"
            placeholder={value || t('settings.models.placeholder')}
            value={isEmptied ? '' : value}
            onChange={({ target }) => {
              change(target.value);
              setIsOpen(hasList);
              // Marked by the text just typed, since `value` still holds the id from before this
              // change.
              setMarked(findTyped(models, target.value));
            }}
            onFocus={() => open(true)}
            // After a choice the focus is still here.
            onClick={() => open(true)}
            onBlur={() => setIsEmptied(false)}
            onKeyDown={steer}
          />
          {name && name !== value && <span className="model-combobox__name tl-one-line">{name}</span>}
          {hasList && (
            <Tooltip text={t('settings.models.pickFromList')}>
              <button
                type="button"
                tabIndex={-1}
                className="model-combobox__toggle"
                aria-label={t('settings.models.pickFromList')}
                onClick={() => open(!isOpen)}
              >
                {isOpen ? <ChevronUp size={14} /> : <ChevronDown size={14} />}
              </button>
            </Tooltip>
          )}
        </div>
      </Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          className="tl-menu model-combobox__list"
          align="start"
          sideOffset={4}
          collisionPadding={8}
          // The user goes on typing in the field.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onInteractOutside={(event) => {
            // The field and toggle lie outside the popover's content. Without this a press on the
            // toggle would first close the list, and its click would then open it again.
            if (box.current?.contains(event.target as Node)) event.preventDefault();
          }}
        >
          <div role="listbox" id={listId} aria-label={label}>
            <RowsInSight rows={models} keyOf={({ id }) => id} height={ROW_HEIGHT} active={marked}>
              {(model, index) => (
                // biome-ignore lint/a11y/useKeyWithClickEvents: the field above has the keys
                // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field
                <div
                  id={`${listId}-${index}`}
                  ref={index === marked ? showInList : undefined}
                  role="option"
                  aria-selected={model.id === value}
                  className={joinClassNames(
                    'model-combobox__model',
                    index === marked && 'model-combobox__model--marked',
                  )}
                  onPointerMove={() => setMarked(index)}
                  // The field keeps the focus.
                  onPointerDown={(event) => event.preventDefault()}
                  onClick={() => choose(model.id)}
                >
                  <span className="model-combobox__title">
                    {model.displayName}
                    {model.tags.map((tag) => (
                      <Badge key={tag} tone={tag === 'recommended' ? 'accent' : 'plain'}>
                        {modelTagLabel(tag, t)}
                      </Badge>
                    ))}
                  </span>
                  {model.description && <span className="model-combobox__text">{model.description}</span>}
                  {model.displayName !== model.id && <code>{model.id}</code>}
                </div>
              )}
            </RowsInSight>
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

/** The place of the model that a typed text means: the one of this id, else the first that has it in id or name. */
function findTyped(models: readonly ModelCatalogEntry[], typed: string): number {
  const text = typed.trim().toLowerCase();
  // An empty text is contained in every id and would mark the first model.
  if (!text) return -1;
  // The exact id goes first: for "abc-1" among "abc-10" and "abc-1" this gives 1, where the search
  // by parts would stop at 0.
  const exact = models.findIndex(({ id }) => id.toLowerCase() === text);
  if (exact >= 0) return exact;
  // The line break keeps a match from running over the end of the id into the name.
  return models.findIndex(({ id, displayName }) => `${id}\n${displayName}`.toLowerCase().includes(text));
}

/**
 * Serves as the ref of the marked row, so React calls it with the element when the row gets the
 * mark and with null when it loses it. 'nearest' scrolls no further than needed, and not at all if
 * the row is in sight.
 */
function showInList(entry: HTMLElement | null): void {
  entry?.scrollIntoView({ block: 'nearest' });
}
