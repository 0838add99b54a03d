export { AssetLibrary } from './assetLibrary/AssetLibrary';
export { CreateProjectWizard } from './createProject/CreateProjectWizard';
export { EditingLibraryPage } from './editingLibrary/EditingLibraryPage';
export { InspirationPanel } from './inspiration/InspirationPanel';
export { CharactersPage } from './series/cast/CharactersPage';
export { LocationsPage } from './series/cast/LocationsPage';
export { SeriesOverviewPage } from './series/overview/SeriesOverviewPage';
export { SkillsMarketplacePage } from './skills/SkillsMarketplacePage';
