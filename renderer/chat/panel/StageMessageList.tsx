/*
 * Shows one stage's messages in a virtual list and decides which of them carry a prompt. Messages
 * are first collapsed, and the result feeds the list, the search for the streaming message and the
 * lookup of existing documents. Taking an answer over runs in a fixed order: save it through the
 * chat store, mark its question as answered, then open the document. Answered ids live in a set
 * outside the component, so they outlast the remount that comes with each change of stage.
 */
import { MessageCircle } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import type { ChatMessage } from '../../../common/chat';
import { stageDocumentFileName } from '../../../common/pipeline';
import { type ProjectRecord, placeAtWork, placeOf } from '../../../common/project';
import { findEpisode } from '../../../common/series';
import type { SkillDoc } from '../../../common/skills';
import { useTranslation } from '../../language';
import {
  collapseWorkflowRunMessages,
  extractWrittenFiles,
  hasWriteToolResult,
  isOnScreen,
  isSuccessfulStageResult,
  loadSkillCatalog,
  useChatSessionStore,
} from '../../stores';
import { DeleteDialog, EmptyState, useToastStore } from '../../widgets';
import { VirtualChatList } from '../list/VirtualChatList';
import { openResultFile } from '../parts/FileActions';
import { StageMessage } from './StageMessage';
import { WriteDocumentPrompt, WrittenFilesPrompt } from './StagePrompts';
import { useExistingStageDocuments } from './useExistingStageDocuments';

interface StageMessageListProps {
  project: ProjectRecord;
  stageId: string;
  messages: readonly ChatMessage[];
  isStreaming: boolean;
}

/** What was answered to the question of a message, for as long as the window is open. */
const answered = new Set<string>();

/** The chat of one stage. Its answers can be taken over into the stage's document. */
export function StageMessageList({ project, stageId, messages, isStreaming }: StageMessageListProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // React does not watch the `answered` set, so this count exists to cause a render after the set
  // has grown; its value is not read.
  const [, setAnsweredCount] = useState(0);
  // Id of the message whose deletion awaits confirmation. Setting it opens the dialog; the store
  // is asked to delete when the dialog confirms.
  const [deleted, setDeleted] = useState<string>();
  const [skills, setSkills] = useState<SkillDoc[]>([]);
  useEffect(() => void loadSkillCatalog().then(setSkills), []);

  const shown = useMemo(() => collapseWorkflowRunMessages(messages), [messages]);
  const last = shown.at(-1);
  // A message that is itself marked as streaming wins. Otherwise a streaming stage points to its
  // last message, but only if that is the assistant's: right after the user's question there is no
  // answer yet to show as being at work.
  const streaming =
    shown.find((message) => message.isStreaming) ??
    (isStreaming && last?.role === 'assistant' ? last : undefined);
  // Messages without a stage are left out of the lookup. The call has to stay above the early
  // return for an empty chat, because it is a hook.
  const existing = useExistingStageDocuments(
    placeAtWork(project),
    shown.flatMap(({ stage }) => stage ?? []),
  );

  if (shown.length === 0) {
    return (
      <EmptyState icon={<MessageCircle />} title={t('chat.noMessages')} text={t('chat.noStageMessages')} />
    );
  }

  function dismiss({ id }: ChatMessage): void {
    answered.add(id);
    // A new id always changes the size, so the render is sure to come: with three ids kept from an
    // earlier mount, the state goes from 0 to 4.
    setAnsweredCount(answered.size);
  }

  // The message's own episode decides where the path is looked up, as the answer may belong to
  // another episode than the open one. If the project has no such episode, the place at work is
  // used.
  async function openFile(path: string, { episodeId }: ChatMessage): Promise<void> {
    const place = findEpisode(project, episodeId) ? placeOf(project, episodeId) : placeAtWork(project);
    if (await openResultFile(place, path, navigate)) return;
    useToastStore.getState().addToast({ message: t('chat.fileNotFound', { path }) });
  }

  /** Answers why it was not written, if so. */
  async function write(message: ChatMessage, mode?: 'append'): Promise<string | null> {
    // A failed save returns here, before the dismissal, so the prompt stays up with the error and
    // can be tried again. Once saved, the result is null even if opening the file fails; that
    // shows as a toast instead.
    const error = await useChatSessionStore.getState().saveStageFromMessage(message, mode);
    if (error) return error;
    dismiss(message);
    await openFile(stageDocumentFileName(message.stage ?? stageId), message);
    return null;
  }

  // Picks at most one prompt for a message. Undefined and false both mean none.
  function promptOf(message: ChatMessage) {
    const { id, stage } = message;
    // Agents at work for the orchestrator write their documents themselves; their messages name no stage.
    if (!stage || answered.has(id)) return undefined;
    // Tested before the success check: an answer whose agent has already written files must not
    // also offer to be written. This holds even when no file can be extracted, in which case
    // nothing is shown.
    if (hasWriteToolResult(message)) {
      const files = extractWrittenFiles(message);
      return (
        files.length > 0 && (
          <WrittenFilesPrompt
            files={files}
            onOpen={(path) => openFile(path, message)}
            onDismiss={() => dismiss(message)}
          />
        )
      );
    }
    // For an episode that is not on screen, `exists` is set to true without knowing. That errs on
    // the careful side: the user sees the warning about an existing document and can append
    // instead of replacing.
    return (
      isSuccessfulStageResult(message) && (
        <WriteDocumentPrompt
          fileName={stageDocumentFileName(stage)}
          // Nobody has looked into other episodes than the open one.
          exists={existing.has(stage) || !isOnScreen({ projectId: project.id, episodeId: message.episodeId })}
          onWrite={(mode) => write(message, mode)}
          onDismiss={() => dismiss(message)}
        />
      )
    );
  }

  // The message at work gets no prompt, so an unfinished answer cannot be saved as a document.
  return (
    <>
      <VirtualChatList
        className="chat-panel__messages"
        messages={shown}
        streamingMessageId={streaming?.id}
        renderMessage={(message, isAtWork) => (
          <StageMessage
            message={message}
            stageId={stageId}
            isStreaming={isAtWork}
            skillsCatalog={skills}
            prompt={isAtWork ? undefined : promptOf(message)}
            onDelete={() => setDeleted(message.id)}
          />
        )}
      />
      {deleted && (
        <DeleteDialog
          title={t('common.delete')}
          onClose={() => setDeleted(undefined)}
          onDelete={() => void useChatSessionStore.getState().deleteSubAgentMessage(deleted)}
        >
          {t('chat.deleteConfirmText')}
        </DeleteDialog>
      )}
    </>
  );
}
