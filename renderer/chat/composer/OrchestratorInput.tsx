/*
 * Connects the text box of the orchestrator chat to the stores. While the interaction gate is
 * active, a bar with the question replaces the composer. Otherwise the draft, attachments and
 * skills are read from the chat session store, handed to the text box, and changed through the
 * store's actions. Pasted pictures are first uploaded to the project and then attached, and the
 * mention logic shares the box and the function that writes into it. Notices about pasting and
 * refused files, and the skill dialog, are local state.
 */
import { Lock } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { SkillDoc } from '../../../common/skills';
import { useTranslation } from '../../language';
import { SkillSelectorModal } from '../../skills';
import {
  loadSkillCatalog,
  selectIsStreamingReply,
  useChatSessionStore,
  usePipelineStore,
  useProjectStore,
} from '../../stores';
import { Button, Notice } from '../../widgets';
import { assetToAttachment, pastedImageFileName } from '../attachments/attachments';
import { InteractionBar } from '../bars/InteractionBar';
import { ComposerTextarea } from './ComposerTextarea';
import { isNothingInHand } from './isNothingInHand';
import { MentionPopover } from './MentionPopover';
import { ProjectControls } from './ProjectControls';
import { useMentions } from './useMentions';

/** Where the user writes to the orchestrator, or answers what it asks. */
export function OrchestratorInput() {
  const isGateOpen = useChatSessionStore((chat) => chat.interactionGate.active);
  // Switching unmounts the other side. The draft, attachments and skills survive because they live
  // in the store; the local notices and an open skill dialog do not.
  return isGateOpen ? <LockedComposer /> : <Composer />;
}

/** The question speaks. What was being written comes back after the answer. */
function LockedComposer() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  return (
    <div className="composer composer--locked">
      <InteractionBar />
      <div className="composer__controls">
        <span className="composer__locked">
          <Lock size={14} aria-hidden />
          {t('chat.interactionGate.composerPlaceholder')}
        </span>
        <span className="composer__gap" />
        {project && <ProjectControls project={project} />}
      </div>
    </div>
  );
}

/**
 * Values that are drawn come through the store hooks, so that a change draws the composer again;
 * the actions are taken from a snapshot.
 */
function Composer() {
  const { t, language } = useTranslation();
  const box = useRef<HTMLTextAreaElement>(null);
  const project = useProjectStore((state) => state.activeProject);
  const projectId = useChatSessionStore((chat) => chat.projectId);
  const text = useChatSessionStore((chat) => chat.draftInput);
  const attachments = useChatSessionStore((chat) => chat.attachments);
  const activeSkills = useChatSessionStore((chat) => chat.activeSkills);
  const sendError = useChatSessionStore((chat) => chat.sendError);
  const isStreaming = useChatSessionStore(selectIsStreamingReply);
  const hasMessages = useChatSessionStore((chat) => chat.orchestratorMessages.length > 0);
  const isWorking = usePipelineStore((state) => state.isRunning);
  // Undefined means the dialog is closed. An empty catalog is still an array and opens it.
  const [offeredSkills, setOfferedSkills] = useState<SkillDoc[]>();
  const [pasteError, setPasteError] = useState('');
  const [refusal, setRefusal] = useState('');
  // Used for its actions. Its data is as old as this render, so code that runs after an await must
  // read the store again.
  const chat = useChatSessionStore.getState();
  // Governs the typed example and the suggestion button: both vanish once there is a message or
  // the pipeline runs.
  const isFresh = !hasMessages && !isWorking;

  // Replaces the whole draft and puts the caret at the given place, or at the end. The caret waits
  // for the next frame, because the box must hold the new text first: setting position 12 in a box
  // that still has 5 characters would land at 5.
  function write(next: string, caret = next.length): void {
    chat.setDraftInput(next);
    requestAnimationFrame(() => {
      box.current?.focus();
      box.current?.setSelectionRange(caret, caret);
    });
  }
  const mentions = useMentions({ box, pipelineKind: project?.pipelineKind, write });
  // The id ties the box to the list: the active option is named by this id, a hyphen and its
  // index, and the popover must build its option ids in the same way.
  const { id, options, activeIndex } = mentions;

  // Runs once per pasted picture, so several uploads may be under way at the same time. A failure
  // ends as a notice and is not thrown on to the text box, which does not wait for the result.
  async function attachPicture(file: File): Promise<void> {
    if (!projectId) return;
    setPasteError('');
    setRefusal('');
    try {
      const { uploadProjectAsset } = useProjectStore.getState();
      const asset = await uploadProjectAsset(projectId, file, pastedImageFileName(file.type));
      const attachment = assetToAttachment(asset);
      // The user may have opened another project during the upload. The picture then remains an
      // asset of the project it was pasted into, but is not attached to the other one's draft. An
      // asset that yields no attachment is passed over as well.
      if (attachment && useChatSessionStore.getState().projectId === projectId)
        chat.addAttachments([attachment]);
    } catch (error) {
      setPasteError(messageOf(error));
    }
  }

  // A question takes the place of the box; whoever has done nothing else since goes on writing.
  useEffect(() => {
    // Runs when the composer mounts, which includes its return after a question, and when the
    // project changes. The caret goes to the end so that a restored draft is continued rather than
    // written into at its start.
    const { current } = box;
    if (!projectId || !current || !isNothingInHand()) return;
    current.focus({ preventScroll: true });
    current.setSelectionRange(current.value.length, current.value.length);
  }, [projectId]);

  // One notice at a time: a failed send hides a failed paste, which hides refused files.
  const failure = sendError
    ? t('chat.notSent', { reason: sendError })
    : pasteError
      ? t('chat.pasteFailed', { reason: pasteError })
      : refusal;

  return (
    <>
      {failure && (
        <div className="composer__notice">
          <Notice tone="danger">{failure}</Notice>
        </div>
      )}
      <ComposerTextarea
        ref={box}
        value={text}
        onChange={chat.setDraftInput}
        onSend={() => {
          // The local notices belong to the message being sent. The send error is the store's and
          // is not touched here.
          setPasteError('');
          setRefusal('');
          void chat.sendOrchestratorMessage();
          // The next thought may be written while the answer comes.
          box.current?.focus({ preventScroll: true });
        }}
        disabled={!projectId}
        isStreaming={isStreaming}
        onStop={() => {
          // The stop button had been pressed and gives way to the send button, so the focus goes
          // back to the text.
          chat.stopOrchestratorStream();
          box.current?.focus({ preventScroll: true });
        }}
        activeProjectId={projectId}
        attachments={attachments}
        onAttachmentAdd={(attachment) => chat.addAttachments([attachment])}
        onAttachmentRemove={chat.removeAttachment}
        onPasteImage={attachPicture}
        onRefuseFiles={(names) =>
          setRefusal(t('chat.dropRefused', { names: new Intl.ListFormat(language).format(names) }))
        }
        activeSkills={activeSkills}
        onSkillAdd={() => void loadSkillCatalog({ fresh: true }).then(setOfferedSkills)}
        onSkillRemove={(skillId) =>
          chat.setActiveSkills(activeSkills.filter((skill) => skill.id !== skillId))
        }
        highlightMentions
        onInputKeyDown={mentions.onKeyDown}
        onCursorChange={mentions.onCursorChange}
        popup={
          options.length > 0
            ? {
                'aria-autocomplete': 'list',
                'aria-controls': id,
                'aria-activedescendant': `${id}-${activeIndex}`,
              }
            : undefined
        }
        typewriterText={t('guide.inputPlaceholder')}
        typewriterEnabled={isFresh && !isStreaming}
        overlay={
          options.length > 0 ? (
            <MentionPopover
              id={id}
              options={options}
              activeIndex={activeIndex}
              onSelect={mentions.select}
              onHover={mentions.setActiveIndex}
            />
          ) : (
            project?.projectType === 'short-drama' &&
            isFresh &&
            !isStreaming &&
            !text.trim() && (
              <div className="composer__suggestion">
                {/* Agents answer in the language in which they are asked. */}
                <Button onClick={() => write(t('shortDrama.composer.planSeries'))}>
                  {t('shortDrama.composer.planSeries')}
                </Button>
              </div>
            )
          )
        }
        trailingInline={project && <ProjectControls project={project} />}
      />
      {offeredSkills && (
        <SkillSelectorModal
          skills={offeredSkills}
          activeSkillIds={new Set(activeSkills.map((skill) => skill.id))}
          onSelect={(skill) => {
            // A new array, as the store's current one must not be changed in place. One choice
            // closes the dialog.
            chat.setActiveSkills([...activeSkills, skill]);
            setOfferedSkills(undefined);
          }}
          onClose={() => setOfferedSkills(undefined)}
        />
      )}
    </>
  );
}
