/*
 * Draws the panel at the right edge, either open with the room for its current mode or closed as a
 * narrow rail with one button. Mode, width and visibility live in the project store, so the resize
 * handle, the toggle and the top bar all act on the same values. The stored mode is honoured only
 * on the canvas routes; elsewhere the chat is shown.
 */
import { LayoutGrid, type LucideIcon, MessageSquare, PanelRightClose, SlidersHorizontal } from 'lucide-react';
import { Suspense } from 'react';
import { useMatch } from 'react-router';
import { ResizeHandle, RoomIconButton } from '../frame';
import { useTranslation } from '../language';
import { PROJECT_ROUTE_PATTERNS, RAIL_WIDTH, type RightPanelMode, useProjectStore } from '../stores';
import { IconButton, Spinner, useEscape } from '../widgets';
import { ROOMS } from './rooms';
import './RightPanel.css';

/**
 * These labels belong to the button on the closed rail, so the chat's entry names the act of
 * showing it, whereas NAMES holds what the panel itself is called. Being a Record, each table must
 * have an entry for each mode.
 */
export const RIGHT_PANEL_RAIL_MODES: Record<RightPanelMode, { Icon: LucideIcon; labelKey: string }> = {
  chat: { Icon: MessageSquare, labelKey: 'topBar.showAiAssistant' },
  'node-tree': { Icon: LayoutGrid, labelKey: 'canvas.tree.title' },
  'node-properties': { Icon: SlidersHorizontal, labelKey: 'canvas.aiText.properties' },
};

const NAMES: Record<RightPanelMode, string> = {
  chat: 'topBar.aiAssistant',
  'node-tree': 'canvas.tree.title',
  'node-properties': 'canvas.aiText.properties',
};

/** Beside the project's page: the chat, the canvas's nodes, or the properties of one. Closed, only a rail stays. */
export function RightPanel({ isCovered }: { isCovered: boolean }) {
  const { t } = useTranslation();
  const mode = useShownMode();
  const width = useProjectStore((state) => state.rightPanelWidth);
  const Content = ROOMS[mode];
  const isOpen = useProjectStore((state) => state.rightPanelVisible);
  const toggle = () => useProjectStore.getState().toggleRightPanel();
  // In a narrow window it lies over the page.
  const isOver = useProjectStore(({ foldedPanels }) => foldedPanels.rightPanel !== undefined) && isOpen;
  useEscape(toggle, isOver);
  // Closing changes only the width taken; the stored width stays, so a panel set to 400 opens at
  // 400 again.
  const taken = isOpen ? width : RAIL_WIDTH;
  // Beside the page, the equal minimum keeps the flex layout from squeezing the panel. Lying over
  // the page, it has no such minimum and may shrink.
  const style = { width: taken, minWidth: isOver ? undefined : taken };

  return (
    <aside
      className="right-panel"
      aria-label={t(NAMES[mode])}
      data-over={isOver || undefined}
      style={style}
      hidden={isCovered}
    >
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

/** What belongs to the canvas waits there: beside the talk and the other pages stand the agents. */
function useShownMode(): RightPanelMode {
  const mode = useProjectStore((state) => state.rightPanelMode);
  // Both matches are made before they are combined: a hook behind the || would be skipped whenever
  // the first pattern matched.
  const canvas = useMatch(PROJECT_ROUTE_PATTERNS.canvas);
  const episodeCanvas = useMatch(PROJECT_ROUTE_PATTERNS.episodeCanvas);
  // The stored mode is not overwritten, so a return to the canvas brings back what was shown
  // there.
  return canvas || episodeCanvas ? mode : 'chat';
}

export function RightPanelRail({ mode, onExpand }: { mode: RightPanelMode; onExpand: () => void }) {
  const { t } = useTranslation();
  const { Icon, labelKey } = RIGHT_PANEL_RAIL_MODES[mode];
  return (
    <div className="right-panel__rail">
      <RoomIconButton label={t(labelKey)} onClick={onExpand}>
        <Icon size={16} />
      </RoomIconButton>
    </div>
  );
}
