import { useChatSessionStore } from './useChatSessionStore';

/** Sends words of a button to the orchestrator. What stands half written in the composer stays there. */
export function sayInChat(text: string): void {
  const { draftInput, attachments, sendOrchestratorMessage } = useChatSessionStore.getState();
  useChatSessionStore.setState({ draftInput: text, attachments: [] });
  void sendOrchestratorMessage();
  useChatSessionStore.setState({ draftInput, attachments });
}
