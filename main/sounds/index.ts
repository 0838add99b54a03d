export { applyToNode, type SoundNodePlace } from './applyToNode';
export type { SfxCatalogService } from './catalog/SfxCatalogService';
export { registerSfxHandlers } from './registerSfxHandlers';
export { requestSfxGeneration } from './requestSfxGeneration';
export { registerSfxAudioProtocols } from './schemes/registerSfxAudioProtocols';
export { initializeSfxCatalogService, sfxCatalogService, startSounds } from './sfxCatalog';
