/*
 * Takes a sentence, has a chat model turn it into the fields of a music node, and shows the answer
 * while it streams in. `send` empties the box and hands the sentence to the canvas store, whose
 * stream callback feeds `fill`; `WrittenFields` reads that growing text again on each change. If
 * no draft comes back, the sentence returns to the box. Unsent sentences live in a map outside the
 * component, so they outlast the closing of the dock.
 */
import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import {
  AI_MUSIC_DOCK_EXPANDED_HEIGHT,
  AI_MUSIC_DOCK_HEIGHT,
  type AiMusicDraft,
} from '../../../common/generation';
import { readAiMusicDraft } from '../../../common/generation/music/readAiMusicDraft';
import { ChatModelMenu, ComposerTextarea } from '../../chat';
import { t, useTranslation } from '../../language';
import { resolveProjectChatModel, useCanvasStore, useProjectStore } from '../../stores';
import { IconButton, Notice } from '../../widgets';
import { useDockEscape } from '../frame/useDockEscape';
import type { NodeDockProps } from '../panelTypes';
import './AiMusicDock.css';

/**
 * No fill at all means that nothing was sent since the dock opened, and keeps it at its low
 * height.
 */
interface Fill {
  state: 'writing' | 'done' | 'failed';
  /** What the model has said so far. */
  answer: string;
}

/** Sentences that were not sent yet, by canvas and node: each is there again when its node is. */
const unsent = new Map<string, string>();

/** Fills the fields of a piece of music from one sentence. */
export function AiMusicDock({ nodeId, data, onClose }: NodeDockProps<'aiMusic'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.aiMusic.${key}`);
  const project = useProjectStore((state) => state.activeProject);
  // Joined to one string because the store compares what a selector returns by identity: a fresh
  // array would look like a change every time.
  const place = useCanvasStore(({ loadedProjectId, loadedEpisodeId }) =>
    [loadedProjectId, loadedEpisodeId, nodeId].join('/'),
  );
  // The map is asked once, when the dock mounts; from then on `write` keeps both in step.
  const [sentence, setSentence] = useState(() => unsent.get(place) ?? '');
  const [fill, setFill] = useState<Fill>();
  const isWriting = fill?.state === 'writing';
  useDockEscape(onClose);

  const dock = useRef<HTMLElement>(null);
  // The dock itself takes the focus, not the box, so Escape closes it at once as long as nobody
  // has gone into a field.
  useEffect(() => dock.current?.focus({ preventScroll: true }), []);
  const box = useRef<HTMLTextAreaElement>(null);
  // True after a success and after a failure alike: either way the box can be used again.
  const isWritten = fill !== undefined && !isWriting;
  useEffect(() => {
    // The box has lost the focus, because it takes nothing while a fill is written.
    if (isWritten && document.activeElement === document.body) box.current?.focus();
  }, [isWritten]);
  const answer = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows what is written
  useEffect(() => {
    // While the answer grows, its end stays in sight; once it is finished the view goes back to
    // the top, where the notice stands.
    const list = answer.current;
    list?.scrollTo({ top: isWriting ? list.scrollHeight : 0 });
  }, [fill]);

  // Every change of the sentence goes through here, or the map and the box would part. An empty
  // sentence is removed instead of stored.
  function write(next: string): void {
    setSentence(next);
    if (next) unsent.set(place, next);
    else unsent.delete(place);
  }

  async function send(): Promise<void> {
    const prompt = sentence.trim();
    // Blank text is not sent, nor is a second sentence while the first is being answered.
    if (!prompt || isWriting) return;
    write('');
    // Kept beside the state because this call still sees the `fill` of the render it began in, and
    // needs the last text after the wait.
    let written = '';
    setFill({ state: 'writing', answer: '' });
    const draft = await useCanvasStore.getState().fillAiMusic({
      nodeId,
      prompt,
      chatModel: project ? resolveProjectChatModel(project) : undefined,
      // Each call brings the whole text so far, so it replaces the earlier one and is not
      // appended.
      onStreamDelta(soFar) {
        written = soFar;
        setFill({ state: 'writing', answer: soFar });
      },
    });
    setFill({ state: draft ? 'done' : 'failed', answer: written.trim() });
    // `place` is still the one the sentence was sent from. Even if the dock was closed meanwhile,
    // the sentence is kept for that node.
    if (!draft) write(prompt);
  }

  return (
    <section
      ref={dock}
      className="music-dock"
      aria-label={text('title')}
      tabIndex={-1}
      style={{ height: fill ? AI_MUSIC_DOCK_EXPANDED_HEIGHT : AI_MUSIC_DOCK_HEIGHT }}
    >
      <header>
        <div>
          <h2 className="tl-one-line">{data.label || text('title')}</h2>
          <p className="tl-one-line" title={text('dockHint')}>
            {text('dockHint')}
          </p>
        </div>
        <IconButton label={t('common.close')} onClick={onClose}>
          <X size={16} />
        </IconButton>
      </header>
      {fill && (
        <div ref={answer} className="music-dock__answer" aria-live="polite" aria-busy={isWriting}>
          {fill.state === 'failed' && (
            <Notice tone="danger">{data.errorMessage || t('canvas.aiAudio.error')}</Notice>
          )}
          {fill.state === 'done' && <Notice tone="success">{text('dockApplied')}</Notice>}
          {fill.state === 'writing' && !fill.answer && text('dockStreaming')}
          <WrittenFields answer={fill.answer} />
        </div>
      )}
      <ComposerTextarea
        ref={box}
        value={sentence}
        onChange={write}
        onSend={() => void send()}
        disabled={isWriting}
        isStreaming={isWriting}
        placeholder={text('composerPromptPlaceholder')}
        trailingInline={project && <ChatModelMenu project={project} disabled={isWriting} />}
      />
    </section>
  );
}

/**
 * The order here is the order on the screen, and the type demands a name for every field of a
 * draft.
 */
const FIELD_NAMES: Record<keyof AiMusicDraft, string> = {
  caption: 'caption',
  lyrics: 'lyrics',
  duration: 'duration',
  bpm: 'BPM',
  timesignature: 'timeSignature',
  language: 'language',
  tags: 'tags',
  negativePrompt: 'negativePrompt',
  seed: 'seed',
};

/** The fields of an answer as it grows; one that has none is shown as it is. */
function WrittenFields({ answer }: { answer: string }) {
  const { t } = useTranslation();
  // An answer that cannot be read yet counts as a draft without fields.
  const draft = readAiMusicDraft(answer) ?? {};
  const fields = Object.entries(FIELD_NAMES).flatMap(([field, name]) => {
    const value = draft[field as keyof AiMusicDraft];
    // An empty list also turns into an empty string and is left out, while a 0 stays.
    if (value === undefined || String(value) === '') return [];
    return [{ field, name: t(`canvas.aiMusic.${name}`, name), value: writeValue(field, value) }];
  });
  // An empty answer gives an empty string, which draws nothing, not even an empty `pre`.
  if (fields.length === 0) return answer && <pre>{answer}</pre>;
  return (
    <dl>
      {fields.map(({ field, name, value }) => (
        <div key={field}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/** As the form shows it. */
function writeValue(field: string, value: unknown): string {
  // This is the imported `t`: a plain function cannot call the hook.
  if (field === 'language') return t(`canvas.aiMusic.languageOptions.${value}`);
  // A time signature of 3 reads "3/4". `flat` lets single values and lists share one way: 120
  // gives "120", and the tags "fog" and "sea" give "fog, sea".
  return field === 'timesignature' ? `${value}/4` : [value].flat().join(', ');
}
