export { PersonaService } from './PersonaService';
export { registerPersonaHandlers } from './registerPersonaHandlers';
