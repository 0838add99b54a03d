import { useLocation, useNavigate } from 'react-router';
import { useTranslation } from '../language';
import { projectRoutes, selectIsChatBusy, useChatSessionStore, useProjectStore } from '../stores';
import { Button } from '../widgets';
import { labelKeyOfAgent } from './agentNames';
import { StatusDot } from './StatusDot';
import './ChatCollapsedBar.css';

/** Under the pages of a project, while its agents answer in the chat: the way back there. */
export function ChatCollapsedBar() {
  const { t } = useTranslation();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const isBusy = useChatSessionStore(selectIsChatBusy);
  const agentId = useChatSessionStore((chat) => chat.lastDelegationAgentId);
  if (!projectId || !isBusy || pathname === projectRoutes.overview(projectId)) return null;
  return (
    <div className="chat-collapsed-bar" role="status">
      <StatusDot look="running" />
      <span className="chat-collapsed-bar__work tl-one-line">
        {t('pipeline.agentsAtWork', {
          agent: t(agentId ? labelKeyOfAgent(agentId) : 'pipeline.agentsThinking'),
        })}
      </span>
      <Button tone="quiet" onClick={() => navigate(projectRoutes.overview(projectId))}>
        {t('pipeline.openChat')}
      </Button>
    </div>
  );
}
