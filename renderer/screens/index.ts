export { CreateProjectWizard } from './createProject/CreateProjectWizard';
export { InspirationPanel } from './inspiration/InspirationPanel';
