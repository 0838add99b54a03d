export * from './Persona';
