/*
 * Draws a digitalHuman node through FilmNode, with a drawn figure to show while it is idle.
 */
import { useTranslation } from '../../language';
import { canvasNode } from '../parts/canvasNode';
import { FilmNode, ratioOf } from '../parts/FilmNode';

export const DigitalHumanNode = canvasNode<'digitalHuman'>(({ data, selected }) => {
  const { t } = useTranslation();
  // A missing or zero width becomes 720 and a missing or zero height 1280, each by itself, so a
  // node with neither has an upright 9:16 shape.
  return (
    <FilmNode
      kind="digitalHuman"
      texts="canvas.digitalHuman"
      className="canvas-node--digital-human"
      selected={selected}
      data={data}
      look="human"
      ratio={ratioOf({ width: data.width || 720, height: data.height || 1280 })}
      leastWidth={120}
      keptText={t('canvas.digitalHuman.regenFailed')}
      idleText={t('canvas.digitalHuman.idle')}
      idle={<HeadAndShoulders />}
    />
  );
});

function HeadAndShoulders() {
  // The stroke takes the text colour of its surroundings. The figure stands centred at the lower
  // edge, and is hidden from screen readers.
  return (
    <svg className="human-idle" viewBox="0 0 100 130" preserveAspectRatio="xMidYMax" aria-hidden="true">
      <path
        d="M50 14c-17 0-25 13-25 29 0 17 10 32 25 32s25-15 25-32c0-16-8-29-25-29ZM4 130c2-26 16-38 35-42 7 6 15 6 22 0 19 4 33 16 35 42"
        fill="none"
        stroke="currentColor"
        strokeWidth="2.4"
      />
    </svg>
  );
}
