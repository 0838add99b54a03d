/*
 * Draws a bar with a status dot, a line of text and a button to the overview of the active
 * project. The chat store tells whether agents are busy or a question is open, and the question
 * wins in the dot, the words and the tone of the button. Nothing is drawn without an active
 * project, when neither holds, or on the overview itself.
 */
import { useLocation, useNavigate } from 'react-router';
import { useTranslation } from '../language';
import { projectRoutes, selectIsChatBusy, useChatSessionStore, useProjectStore } from '../stores';
import { Button } from '../widgets';
import { labelKeyOfAgent } from './agentNames';
import { StatusDot } from './StatusDot';
import './ChatCollapsedBar.css';

/** Under the pages of a project, while its agents work or wait for an answer: the way back to the chat. */
export function ChatCollapsedBar() {
  const { t } = useTranslation();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const isBusy = useChatSessionStore(selectIsChatBusy);
  const isAsked = useChatSessionStore((chat) => chat.interactionGate.active);
  const agentId = useChatSessionStore((chat) => chat.lastDelegationAgentId);
  // Stands below the hooks, since React needs the same hooks in the same order at each render.
  if (!projectId || !(isBusy || isAsked) || pathname === projectRoutes.overview(projectId)) return null;
  const agent = t(agentId ? labelKeyOfAgent(agentId) : 'pipeline.agentsThinking');
  return (
    <div className="chat-collapsed-bar">
      <StatusDot look={isAsked ? 'awaiting' : 'running'} />
      <span className="chat-collapsed-bar__work tl-one-line">
        {isAsked ? t('chat.interactionGate.waitingHint') : t('pipeline.agentsAtWork', { agent })}
      </span>
      <Button
        tone={isAsked ? 'primary' : 'quiet'}
        onClick={() => navigate(projectRoutes.overview(projectId))}
      >
        {t('pipeline.openChat')}
      </Button>
    </div>
  );
}
