export { HeldMedia } from './HeldMedia';
export { heldAddressOf } from './heldAddress';
export { PublishedMedia, WebMediaScope } from './places';
export { useWebMediaHosts } from './useWebMediaHosts';
