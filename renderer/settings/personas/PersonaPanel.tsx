/*
 * Switches between a grid of persona cards and the editor for one of them, below a bar that picks
 * the active persona and imports one from a file. The list and the active id live in the shared
 * store, while the open editor, its tab and the last failure are local. Requests started here run
 * through one helper that turns a rejection into a notice. A card holds only a summary, so opening
 * it fetches the whole persona before the editor appears.
 */
import { Check, Upload } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { Persona, PersonaSummary } from '../../../common/personas';
import { useTranslation } from '../../language';
import { Badge, Button, Notice, Select } from '../../widgets';
import { PersonaEditor, type PersonaSubTab } from './PersonaEditor';
import { usePersonaStore } from './usePersonaStore';
import '../ChoiceCard.css';
import './PersonaPanel.css';

/** The creator profiles: which one the agents take on, and what each is like. */
export function PersonaPanel() {
  // The rest of the store is kept as one object, since its methods are handed to `attempt` inside
  // closures.
  const { t } = useTranslation();
  const { personas, activeId, ...store } = usePersonaStore();
  /** The cards come together: none moves under the pointer. */
  const [isLoaded, setIsLoaded] = useState(personas.length > 0);
  // Undefined shows the grid, an empty object opens the editor for a new persona, and an id with
  // its persona opens an existing one.
  const [edited, setEdited] = useState<{ id?: string; persona?: Persona }>();
  // Kept here and not in the editor, so the chosen tab is still there when another persona is
  // opened.
  const [tab, setTab] = useState<PersonaSubTab>('personality');
  const [failure, setFailure] = useState('');

  /** Shows the reason when a request is refused. */
  async function attempt(work: () => Promise<unknown>, explain = (reason: string) => reason) {
    // The old reason goes before the work starts, so a notice on screen belongs to the latest
    // attempt.
    setFailure('');
    // The rejection ends here, so the returned promise still resolves. The first load depends on
    // that: its `then` shows the grid even when the list could not be read.
    await work().catch((error) => setFailure(explain(messageOf(error, t('common.error')))));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it is shown
  useEffect(() => void attempt(store.load).then(() => setIsLoaded(true)), []);

  // Rejections are left to the caller, which wraps this in `attempt`. When the store finds no
  // persona for the id, the grid simply stays.
  async function open({ id }: PersonaSummary) {
    const persona = await store.get(id);
    if (persona) setEdited({ id, persona });
  }

  // The key on the editor is the persona's id, so its state starts afresh for each persona. The
  // bar and the notice stay visible above the editor as well as above the grid.
  return (
    <div className="persona-panel">
      <header className="persona-panel__bar">
        <span>{t('persona.active')}:</span>
        <div className="persona-panel__choice">
          <Select
            label={t('persona.active')}
            value={activeId ?? ''}
            options={[
              { value: '', label: t('persona.noActive') },
              ...personas.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onChange={(id) => attempt(() => store.activate(id))}
          />
        </div>
        <ImportButton
          onImport={(text) =>
            attempt(
              () => store.importPersona(text),
              (reason) => t('persona.importFailed', { reason }),
            )
          }
        />
      </header>
      {failure && <Notice tone="danger">{failure}</Notice>}
      {edited ? (
        <PersonaEditor
          key={edited.id ?? ''}
          {...edited}
          tab={tab}
          onTab={setTab}
          onClose={() => setEdited(undefined)}
        />
      ) : (
        isLoaded && (
          <div className="persona-panel__grid">
            <button
              type="button"
              className="settings-choice persona-card"
              aria-pressed={!activeId}
              data-state={activeId ? undefined : 'checked'}
              onClick={() => attempt(() => store.activate(''))}
            >
              <strong>— {t('persona.none')}</strong>
              <p className="tl-few-lines">{t('persona.noneDesc')}</p>
              {!activeId && <ActiveMark />}
            </button>
            {personas.map((persona) => (
              <button
                key={persona.id}
                type="button"
                className="settings-choice persona-card"
                data-state={persona.id === activeId ? 'checked' : undefined}
                onClick={() => attempt(() => open(persona))}
              >
                <strong>{persona.name}</strong>
                <p className="tl-few-lines">{persona.description}</p>
                <span className="persona-card__traits">
                  {persona.traits.map((trait) => (
                    <Badge key={trait}>{trait}</Badge>
                  ))}
                </span>
                {persona.id === activeId && <ActiveMark />}
              </button>
            ))}
            <button
              type="button"
              className="settings-choice persona-card persona-card--new"
              onClick={() => {
                // No request runs here, so `attempt` doesn't clear the last reason; it has to be
                // done by hand.
                setFailure('');
                setEdited({});
              }}
            >
              + {t('persona.new')}
            </button>
          </div>
        )
      )}
    </div>
  );
}

/**
 * The tick is the visible sign of the active card; its label gives the same to a screen reader.
 */
function ActiveMark() {
  const { t } = useTranslation();
  return (
    <span className="settings-choice__tick">
      <Check size={12} strokeWidth={3} aria-label={t('persona.active')} />
    </span>
  );
}

/**
 * The browser's file input stays hidden, and the button opens its picker through the ref. The
 * content is handed on as plain text, without being parsed here.
 */
function ImportButton({ onImport }: { onImport: (text: string) => void }) {
  const { t } = useTranslation();
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <input
        ref={input}
        hidden
        type="file"
        accept=".json"
        onChange={async ({ target }) => {
          // With nothing picked, both `file` and `text` end up undefined, and no import is
          // started.
          const [file] = target.files ?? [];
          const text = await file?.text();
          // So that the same file can be picked again.
          target.value = '';
          // Compared with undefined and not tested for truth, so an empty file is still passed on
          // and its refusal can be shown.
          if (text !== undefined) onImport(text);
        }}
      />
      <Button onClick={() => input.current?.click()}>
        <Upload size={16} />
        {t('persona.import')}
      </Button>
    </>
  );
}
