import { APPROVED, type ChatMessage, type MessagePart } from '../../../common/chat';
import { cutText, translate } from '../../../common/text';
import type { ChatSessions } from './ChatSessions';

/** Something that the user has said to the orchestrator. */
export interface UserWords {
  text: string;
  /** Milliseconds since the epoch. */
  saidAt: number;
  /** The one that he had open. */
  episodeId?: string;
  /** His message, or the reply in which he has answered a question. */
  messageId: string;
}

/** The chat with the orchestrator. */
const TALK = 'topic';
/** What the program has written for the user's press on a button: in talks of earlier versions nothing else tells. */
const PRESSES = (['zh', 'en'] as const).flatMap((language) =>
  ['stageApprove', 'stageReviseFallback', 'adaptationRequested'].map((name) => {
    const line = translate(language, `chat.interactionDecision.${name}`);
    const words = line.split(/\{\{\w+\}\}/).map((part) => part.replace(/[()?.]/g, '\\$&'));
    return new RegExp(`^${words.join('.*')}$`, 's');
  }),
);
const LONGEST_WORDS = 500;
const MOST_LETTERS = 3000;

/**
 * The talk in the user's own words, his answers to questions among them, the newest last: how it began, and of the rest
 * what he has said lately.
 */
export async function readUserWords(
  sessions: Pick<ChatSessions, 'getProjectHistories'>,
  projectId: string,
): Promise<UserWords[]> {
  const histories = await sessions.getProjectHistories(projectId, [TALK], { ofUser: true });
  const [first, ...others] = (histories[TALK] ?? []).flatMap(wordsIn);
  const newest: UserWords[] = [];
  let letters = 0;
  for (const words of others.reverse()) {
    letters += words.text.length;
    if (letters > MOST_LETTERS) break;
    newest.unshift(words);
  }
  return first ? [first, ...newest] : [];
}

/** As agents are told what somebody has said: in a line. A table keeps its rows, and its tabs: some cells are empty. */
export function toWords(text: string): string {
  const line = text.trim().replace(text.includes('\t') ? /[^\S\t\n]+/g : /\s+/g, ' ');
  return line.length > LONGEST_WORDS ? `${cutText(line, LONGEST_WORDS)} […]` : line;
}

function wordsIn({ id, role, content, parts = [], timestamp, episodeId }: ChatMessage): UserWords[] {
  const tell = (said: string, saidAt: string, question?: string) => {
    const text = toWords(said);
    const asked = question && `“${toWords(question)}” → `;
    return text
      ? [{ text: `${asked ?? ''}${text}`, saidAt: Date.parse(saidAt), episodeId, messageId: id }]
      : [];
  };
  if (role === 'user') return tell(content, timestamp);
  // That with a call only says whether a tool may run.
  const isSaid = ({ type, toolCallId, status, content }: MessagePart) =>
    type === 'user-decision' &&
    !toolCallId &&
    status !== APPROVED &&
    !PRESSES.some((press) => press.test(content));
  return parts
    .filter(isSaid)
    .flatMap(({ content, question, saidAt = timestamp }) => tell(content, saidAt, question));
}
