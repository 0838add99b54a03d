import type { ComponentType } from 'react';
import { CanvasNodeTreePanel, CanvasView } from '../canvas';
import { ChatPanel, ProjectGuide } from '../chat';
import { AssetsPage, EpisodeWorkspace, FileEditor, StageEditor, VideoPreview } from '../editors';
import { NodePropertiesPanel } from '../panels';
import { CreateProjectWizard } from '../screens';
import { AccountPanel, MemoryPanel, SettingsPanel } from '../settings';
import { type ClosedRoom, isRoomClosed } from '../stores';
import { ToolsMarketplace } from './ToolsMarketplace';

type Nothing = Record<never, never>;

/** The pages, panels and dialogs that the main window mounts, and what it hands them. */
interface RoomProps {
  createProject: { onClose: () => void };
  onboarding: { onComplete: () => void; onOpenBrowserTutorial: () => void };

  account: Nothing;
  'canvas-templates': Nothing;
  'editing-library': Nothing;
  inspiration: Nothing;
  memory: Nothing;
  settings: { onShowOnboarding: () => void };
  'skills-marketplace': Nothing;
  'tools-marketplace': Nothing;

  overview: Nothing;
  assetPreview: Nothing;
  assets: Nothing;
  preview: Nothing;
  canvas: Nothing;
  episodeCanvas: Nothing;
  stage: Nothing;
  characters: Nothing;
  locations: Nothing;
  seriesOverview: Nothing;
  seriesBible: Nothing;
  visualSpec: Nothing;
  file: Nothing;

  chat: Nothing;
  'node-tree': Nothing;
  'node-properties': Nothing;

  templateMarket: Nothing;
}

type OpenRooms = {
  [Room in Exclude<keyof RoomProps, ClosedRoom>]: ComponentType<RoomProps[Room]>;
};

const OPEN_ROOMS: OpenRooms = {
  account: AccountPanel,
  memory: MemoryPanel,
  settings: SettingsPanel,
  createProject: CreateProjectWizard,
  'tools-marketplace': ToolsMarketplace,
  overview: ProjectGuide,
  chat: ChatPanel,
  assets: AssetsPage,
  preview: VideoPreview,
  canvas: EpisodeWorkspaceRoute,
  episodeCanvas: EpisodeWorkspaceRoute,
  'node-tree': CanvasNodeTreePanel,
  'node-properties': NodePropertiesPanel,
  stage: StageEditor,
  file: FileEditor,
};

/** An episode shows its canvas and assets in its own frame; a project without episodes has its canvas there alone. */
function EpisodeWorkspaceRoute() {
  return <EpisodeWorkspace CanvasView={CanvasView} AssetLibrary={AssetsPage} />;
}

/** The component of a room, or nothing while it is closed. */
export function findRoom<Room extends keyof RoomProps>(
  room: Room,
): ComponentType<RoomProps[Room]> | undefined {
  if (isRoomClosed(room)) return undefined;
  return (OPEN_ROOMS as Partial<Record<string, ComponentType<RoomProps[Room]>>>)[room];
}
