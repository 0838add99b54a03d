export { describePersona } from './describePersona';
export { PersonaService } from './PersonaService';
export { registerPersonaHandlers } from './registerPersonaHandlers';
