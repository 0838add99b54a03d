import { LayoutGrid, type LucideIcon, MessageSquare, PanelRightClose, SlidersHorizontal } from 'lucide-react';
import { Suspense } from 'react';
import { ResizeHandle, RoomIconButton } from '../frame';
import { useTranslation } from '../language';
import { type RightPanelMode, useProjectStore } from '../stores';
import { IconButton, Spinner } from '../widgets';
import { findRoom } from './rooms';
import './RightPanel.css';

const RAIL_WIDTH = 44;

export const RIGHT_PANEL_RAIL_MODES: Record<RightPanelMode, { Icon: LucideIcon; labelKey: string }> = {
  chat: { Icon: MessageSquare, labelKey: 'topBar.showAiAssistant' },
  'node-tree': { Icon: LayoutGrid, labelKey: 'canvas.tree.title' },
  'node-properties': { Icon: SlidersHorizontal, labelKey: 'canvas.aiText.properties' },
};

/** Beside the project's page: the chat, the canvas's nodes, or the properties of one. Closed, only a rail stays. */
export function RightPanel({ isCovered }: { isCovered: boolean }) {
  const { t } = useTranslation();
  const mode = useProjectStore((state) => state.rightPanelMode);
  const width = useProjectStore((state) => state.rightPanelWidth);
  const Content = findRoom(mode);
  const isOpen = useProjectStore((state) => state.rightPanelVisible) && Content !== undefined;
  const toggle = () => useProjectStore.getState().toggleRightPanel();
  const style = { width: isOpen ? width : RAIL_WIDTH, minWidth: isOpen ? width : RAIL_WIDTH };

  return (
    <aside className="right-panel" style={style} hidden={isCovered}>
      {isOpen ? (
        <>
          <ResizeHandle
            edge="left"
            width={width}
            onResize={(next) => useProjectStore.getState().setRightPanelWidth(next)}
          />
          {mode === 'chat' && (
            <IconButton label={t('chat.hidePanel')} className="right-panel__toggle" onClick={toggle}>
              <PanelRightClose size={16} />
            </IconButton>
          )}
          <Suspense fallback={<Spinner />}>
            <Content />
          </Suspense>
        </>
      ) : (
        <RightPanelRail mode={mode} onExpand={toggle} />
      )}
    </aside>
  );
}

export function RightPanelRail({ mode, onExpand }: { mode: RightPanelMode; onExpand: () => void }) {
  const { t } = useTranslation();
  const { Icon, labelKey } = RIGHT_PANEL_RAIL_MODES[mode];
  return (
    <div className="right-panel__rail">
      <RoomIconButton room={mode} label={t(labelKey)} onClick={onExpand}>
        <Icon size={16} />
      </RoomIconButton>
    </div>
  );
}
