// Each screen comes alone: what one of them needs would else come with every other.
export const loadAssetLibrary = async () => (await import('./assetLibrary/AssetLibrary')).AssetLibrary;
export const loadCreateProjectWizard = async () =>
  (await import('./createProject/CreateProjectWizard')).CreateProjectWizard;
export const loadEditingLibraryPage = async () =>
  (await import('./editingLibrary/EditingLibraryPage')).EditingLibraryPage;
export const loadInspirationPanel = async () =>
  (await import('./inspiration/InspirationPanel')).InspirationPanel;
export const loadCharactersPage = async () => (await import('./series/cast/CharactersPage')).CharactersPage;
export const loadLocationsPage = async () => (await import('./series/cast/LocationsPage')).LocationsPage;
export const loadSeriesOverviewPage = async () =>
  (await import('./series/overview/SeriesOverviewPage')).SeriesOverviewPage;
export const loadSkillsMarketplacePage = async () =>
  (await import('./skills/SkillsMarketplacePage')).SkillsMarketplacePage;
export const loadCanvasTemplatePreviewPage = async () =>
  (await import('./templates/CanvasTemplatePreviewPage')).CanvasTemplatePreviewPage;
/** A part of the home page, which is there from the first moment. */
export { CanvasTemplateMarket } from './templates/CanvasTemplateMarket';
