/** How the renderer reads a page, for those who change one. The renderer itself is a program of its own. */
export { findRoot } from './src/composition/Composition';
export { filesOfFilm } from './src/composition/filesOfFilm';
export { mediaOfPage } from './src/composition/mediaOfPage';
export { type PageElement, readElements, TextEdits } from './src/composition/pageElements';
export { styleUrls } from './src/composition/styleUrls';
