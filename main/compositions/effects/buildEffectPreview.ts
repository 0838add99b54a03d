import { type EffectPack, sampleTextOf } from '../../../common/compositions';
import { translateMain } from '../../requests';
import { parseCaptionGroups } from './captionGroups';
import { resolveEffectPackParams } from './effectPackParams';
import { putEffectOnCaption } from './putEffectOnCaption';

/** For packs that do not say how long they last. */
const USUAL_SECONDS = 2;

interface PreviewParts {
  /** The text of GSAP. */
  gsap: string;
  /** Declares the fonts of the pack for the characters in `text`. */
  fontFaces(text: string): Promise<string>;
}

/**
 * A page that shows an effect on its sample text, put together like a film with that caption. It stands finished, and
 * moves while whoever shows it says "play". It asks for nothing: all that it needs is in it.
 */
export async function buildEffectPreview(pack: EffectPack, parts: PreviewParts): Promise<string> {
  const seconds = pack.durationHintSec || pack.previewConfig.loopSec || USUAL_SECONDS;
  const page = withEffect(pageWithCaption(seconds), pack);
  const faces = await parts.fontFaces(page);
  // By functions, since "$" means something in a plain replacement.
  return page
    .replace('/* fonts */', () => faces)
    .replace('<!-- gsap -->', () => `<script>${parts.gsap}</script>`);
}

function withEffect(page: string, pack: EffectPack): string {
  const [caption] = parseCaptionGroups(page);
  const sampleText = sampleTextOf(pack, translateMain);
  const params = resolveEffectPackParams(pack, { text: sampleText }, caption!);
  const put = (shown: EffectPack) =>
    putEffectOnCaption(page, shown, caption!, params, { ownWords: sampleText }).html;
  try {
    // What it looks like once it has come, before it goes.
    return put({ ...pack, gsapEntrance: `${pack.gsapEntrance}\n;tl.addLabel("finished");` });
  } catch (error) {
    console.warn(`[effectpreview://] ${pack.slug} does not move:`, (error as Error).message);
    return put({ ...pack, gsapEntrance: '', gsapExit: '' });
  }
}

function pageWithCaption(seconds: number): string {
  return `<!doctype html>
<html lang="zh">
  <head>
    <meta charset="utf-8">
    <!-- gsap -->
    <style>
      /* fonts */
      html, body { height: 100%; margin: 0; overflow: hidden; background: transparent; }
      #preview { position: relative; display: flex; align-items: center; justify-content: center; box-sizing: border-box; width: 100%; height: 100%; padding: 12px; }
      #caption { flex: none; width: max-content; max-width: 960px; color: #fff; font: 500 40px/1.3 system-ui, sans-serif; text-align: center; }
    </style>
  </head>
  <body>
    <div id="preview"><div id="caption" class="caption-group clip" data-start="0" data-duration="${seconds}"></div></div>
    <script>
      const tl = gsap.timeline({ paused: true, repeat: -1, repeatDelay: 0.6 });
      try {
        window.__timelines = { preview: tl };
      } catch {
        tl.revert();
      }
      // An effect that never ends is finished with its caption.
      const stand = () => tl.pause(Math.min(tl.labels.finished ?? 0, ${seconds}));
      stand();
      addEventListener('message', ({ data }) => (data === 'play' ? tl.restart() : stand()));
      // A long text is shown smaller, as soon as its letters are there.
      const caption = document.getElementById('caption');
      const fit = () => Math.min(1, (innerWidth - 24) / caption.offsetWidth, (innerHeight - 24) / caption.offsetHeight);
      caption.style.zoom = fit();
      document.fonts.ready.then(() => {
        caption.style.zoom = 1;
        caption.style.zoom = fit();
      });
    </script>
  </body>
</html>
`;
}
