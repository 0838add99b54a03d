import { useLocation, useNavigate } from 'react-router';
import {
  orchestratorBusyLabel,
  projectRoutes,
  selectIsChatBusy,
  useChatSessionStore,
  useProjectStore,
} from '../stores';
import { Button } from '../widgets';
import { StatusDot } from './StatusDot';
import './ChatCollapsedBar.css';

/** Under the pages of a project, while its agents answer in the chat: the way back there. */
export function ChatCollapsedBar() {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  const isBusy = useChatSessionStore(selectIsChatBusy);
  const label = useChatSessionStore(orchestratorBusyLabel);
  if (!projectId || !isBusy || pathname === projectRoutes.overview(projectId)) return null;
  return (
    <div className="chat-collapsed-bar" role="status">
      <StatusDot look="running" />
      <span className="chat-collapsed-bar__work tl-one-line">{label}</span>
      <Button tone="quiet" onClick={() => navigate(projectRoutes.overview(projectId))}>
        查看对话 →
      </Button>
    </div>
  );
}
