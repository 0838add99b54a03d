import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { messageOf } from '../../common/errors';
import { useTranslation } from '../language';
import { useProjectStore } from '../stores';
import { Input, useToastStore } from '../widgets';

interface TopicInputProps {
  project: { id: string; topic: string };
  /** After the new name was stored, or the old one kept. */
  onDone: () => void;
  className?: string;
}

/** Renames a project in place: Enter or leaving the field keeps the text, Escape the old name. */
export function TopicInput({ project, onDone, className }: TopicInputProps) {
  const { t } = useTranslation();
  const [topic, setTopic] = useState(project.topic);
  /** Leaving the field comes after Enter and Escape too, and must then do nothing. */
  const isSettled = useRef(false);

  /** Gives the focus to the name, whose place the field has taken, unless the user is elsewhere by now. */
  function leave(field: HTMLInputElement) {
    const focused = document.activeElement;
    flushSync(onDone);
    // Nothing has it when the project has moved in its list, and the field is gone already.
    if (focused !== field && focused !== document.body) return;
    document.querySelector<HTMLElement>(`[data-topic-of="${project.id}"]`)?.focus();
  }

  async function commit(done = onDone) {
    if (isSettled.current) return;
    const name = topic.trim();
    const { projectList, activeProject, renameProject } = useProjectStore.getState();
    const isKnown = [activeProject, ...projectList].some((known) => known?.id === project.id);
    if (!name || name === project.topic || !isKnown) return done();
    isSettled.current = true;
    try {
      await renameProject(project.id, project.id, name);
      done();
    } catch (error) {
      isSettled.current = false;
      const reason = messageOf(error, t('common.error'));
      useToastStore.getState().addToast({ message: t('topBar.renameFailed', { reason }) });
    }
  }

  return (
    <Input
      className={className}
      autoFocus
      onFocus={(event) => event.target.select()}
      aria-label={t('sidebar.editProject')}
      maxLength={100}
      value={topic}
      onChange={(event) => setTopic(event.target.value)}
      onBlur={() => void commit()}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        const field = event.currentTarget;
        event.stopPropagation();
        // Enter also ends the composition of a Chinese word, which is no end of the name.
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') {
          // Else the same press would go on to the button that then has the focus.
          event.preventDefault();
          void commit(() => leave(field));
        } else if (event.key === 'Escape') {
          isSettled.current = true;
          leave(field);
        }
      }}
    />
  );
}
