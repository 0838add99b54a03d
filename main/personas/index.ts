export { PersonaService, preparePersonaTable } from './PersonaService';
export { registerPersonaHandlers } from './registerPersonaHandlers';
