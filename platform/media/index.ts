export { guardInputs, shortenRefusal } from './guardInputs';
export { ASK_FOR_HDR, fromHdr, isHdr, knowsHdr } from './hdr';
export { lacksRoom } from './lacksRoom';
export { LIMITER } from './limiter';
export { placeForEarlierFilm } from './placeForEarlierFilm';
