export { CreateProjectWizard } from './createProject/CreateProjectWizard';
