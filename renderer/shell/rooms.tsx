import type { ComponentType } from 'react';
import { later } from '../widgets';
import { ToolsMarketplace } from './ToolsMarketplace';

// The home page does without these.
const canvas = () => import('../canvas');
const chat = () => import('../chat');
const editors = () => import('../editors');
const onboarding = () => import('./onboarding/OnboardingModal');
const panels = () => import('../panels');
const screens = () => import('../screens');
const settings = () => import('../settings');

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
  const [{ EpisodeWorkspace }, { AssetLibrary }, { CanvasView }] = await Promise.all([
    editors(),
    screens(),
    canvas(),
  ]);
  return () => <EpisodeWorkspace CanvasView={CanvasView} AssetLibrary={AssetLibrary} />;
});

/** The address of one file opens it over the library, which then stays as it is. */
const AssetLibraryRoute = later(async () => (await screens()).AssetLibrary);

export const ROOMS: { [Room in keyof RoomProps]: ComponentType<RoomProps[Room]> } = {
  account: later(async () => (await settings()).AccountPanel),
  memory: later(async () => (await settings()).MemoryPanel),
  settings: later(async () => (await settings()).SettingsPanel),
  createProject: later(async () => (await screens()).CreateProjectWizard),
  onboarding: later(async () => (await onboarding()).OnboardingModal),
  'editing-library': later(async () => (await screens()).EditingLibraryPage),
  inspiration: later(async () => (await screens()).InspirationPanel),
  'canvas-templates': later(async () => (await screens()).CanvasTemplatePreviewPage),
  templateMarket: later(async () => (await screens()).CanvasTemplateMarket),
  'skills-marketplace': later(async () => (await screens()).SkillsMarketplacePage),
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
  seriesOverview: later(async () => (await screens()).SeriesOverviewPage),
  characters: later(async () => (await screens()).CharactersPage),
  locations: later(async () => (await screens()).LocationsPage),
  seriesBible: later(async () => (await editors()).SeriesBiblePage),
  visualSpec: later(async () => (await editors()).VisualSpecPage),
  file: later(async () => (await editors()).FileEditor),
};
