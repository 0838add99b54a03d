/*
 * Maps the name of each room to the component that the main window mounts for it. Apart from
 * `templateMarket` and `tools-marketplace`, the entries hand `later` a loader, so their code can
 * be fetched when it is needed. `RoomProps` is the contract: the mapped type of `ROOMS` requires
 * one component for each of its names, with fitting props, and a name missing on either side does
 * not compile.
 */
import type { ComponentProps, ComponentType } from 'react';
import * as screens from '../screens';
import { later } from '../widgets';
import type { AnnouncementModal } from './AnnouncementModal';
import { ToolsMarketplace } from './ToolsMarketplace';

// The home page does without these.
const announcements = () => import('./AnnouncementModal');
/**
 * A dynamic import evaluates its module once and gives later calls the same one. Rooms from one
 * module, such as `stage` and `file`, therefore share a single load.
 */
const canvas = () => import('../canvas');
const chat = () => import('../chat');
const editors = () => import('../editors');
const onboarding = () => import('./onboarding/OnboardingModal');
const panels = () => import('../panels');
const settings = () => import('../settings');
const update = () => import('./UpdateDialog');

type Nothing = Record<never, never>;

/** The pages, panels and dialogs that the main window mounts, and what it hands them. */
interface RoomProps {
  createProject: { onClose: () => void };
  onboarding: { onComplete: () => void; onOpenBrowserTutorial: () => void };
  update: Nothing;
  /**
   * Derived from the dialog through a type-only import, which leaves no trace at run time. A
   * normal import would load the dialog together with this module.
   */
  announcements: ComponentProps<typeof AnnouncementModal>;

  account: Nothing;
  'canvas-templates': Nothing;
  'editing-library': Nothing;
  inspiration: Nothing;
  memory: Nothing;
  settings: { onShowOnboarding?: () => void };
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
  talkNews: Nothing;
  'node-tree': Nothing;
  'node-properties': Nothing;

  templateMarket: Nothing;
}

/** An episode shows its canvas and assets in its own frame; a project without episodes has its canvas there alone. */
const EpisodeWorkspaceRoute = later(async () => {
  // Fetched side by side, so the wait is that of the slowest and not the sum. `loadAssetLibrary`
  // resolves to the component itself, the other two to modules from which it is picked.
  const [{ EpisodeWorkspace }, AssetLibrary, { CanvasView }] = await Promise.all([
    editors(),
    screens.loadAssetLibrary(),
    canvas(),
  ]);
  // The workspace is given the canvas and the library as props. The wrapper is created in the
  // loader and not while rendering, as a new component type on each render would mount everything
  // again.
  return () => <EpisodeWorkspace CanvasView={CanvasView} AssetLibrary={AssetLibrary} />;
});

/** The address of one file opens it over the library, which then stays as it is. */
const AssetLibraryRoute = later(screens.loadAssetLibrary);

/**
 * `canvas` and `episodeCanvas` share one component, and so do `assets` and `assetPreview`. React
 * keeps a mounted component and its state only while the type at its place stays the same, so a
 * separate `later` call for each name would lose that state on the way from one to the other.
 */
export const ROOMS: { [Room in keyof RoomProps]: ComponentType<RoomProps[Room]> } = {
  account: later(async () => (await settings()).AccountPanel),
  memory: later(async () => (await settings()).MemoryPanel),
  settings: later(async () => (await settings()).SettingsPanel),
  createProject: later(screens.loadCreateProjectWizard),
  onboarding: later(async () => (await onboarding()).OnboardingModal),
  update: later(async () => (await update()).UpdateDialog),
  announcements: later(async () => (await announcements()).AnnouncementModal),
  'editing-library': later(screens.loadEditingLibraryPage),
  inspiration: later(screens.loadInspirationPanel),
  'canvas-templates': later(screens.loadCanvasTemplatePreviewPage),
  templateMarket: screens.CanvasTemplateMarket,
  'skills-marketplace': later(screens.loadSkillsMarketplacePage),
  'tools-marketplace': ToolsMarketplace,
  overview: later(async () => (await chat()).ProjectGuide),
  chat: later(async () => (await chat()).ChatPanel),
  talkNews: later(async () => (await chat()).TalkNews),
  assets: AssetLibraryRoute,
  assetPreview: AssetLibraryRoute,
  preview: later(async () => (await editors()).PreviewTabs),
  canvas: EpisodeWorkspaceRoute,
  episodeCanvas: EpisodeWorkspaceRoute,
  'node-tree': later(async () => (await canvas()).CanvasNodeTreePanel),
  'node-properties': later(async () => (await panels()).NodePropertiesPanel),
  stage: later(async () => (await editors()).StageEditor),
  seriesOverview: later(screens.loadSeriesOverviewPage),
  characters: later(screens.loadCharactersPage),
  locations: later(screens.loadLocationsPage),
  seriesBible: later(async () => (await editors()).SeriesBiblePage),
  visualSpec: later(async () => (await editors()).VisualSpecPage),
  file: later(async () => (await editors()).FileEditor),
};
