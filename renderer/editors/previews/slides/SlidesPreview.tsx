import { type CSSProperties, useEffect, useState } from 'react';
import { useTranslation } from '../../../language';
import { BrokenDocument } from '../BrokenDocument';
import { readSlides, type Slide, type SlideDeck, type SlideShape, type SlideText } from './readSlides';
import './SlidesPreview.css';

/** The slides of a presentation, drawn from its file. */
export default function SlidesPreview({ bytes }: { bytes: ArrayBuffer }) {
  const [deck, setDeck] = useState<SlideDeck>();
  const [isBroken, setBroken] = useState(false);
  useEffect(() => {
    let read: SlideDeck | undefined;
    try {
      read = readSlides(bytes);
      setDeck(read);
    } catch (error) {
      console.warn('[SlidesPreview]', error);
      setBroken(true);
    }
    return () => read?.release();
  }, [bytes]);

  if (isBroken) return <BrokenDocument />;
  return (
    <ol className="tl-sheet slides-preview">
      {deck?.slides.map((slide, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: slides keep their order
        <li key={index}>
          <SlideView slide={slide} ratio={deck.ratio} />
          <span className="slides-preview__number">{index + 1}</span>
        </li>
      ))}
    </ol>
  );
}

const wide = (share: number) => `${share * 100}cqw`;

function SlideView({ slide, ratio }: { slide: Slide; ratio: number }) {
  const { background = '#fff', backgroundPicture } = slide;
  return (
    <div
      className="slides-preview__slide"
      style={{
        aspectRatio: ratio,
        background: backgroundPicture ? `center / cover url(${backgroundPicture})` : background,
      }}
    >
      {slide.shapes.map((shape, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: shapes keep their order
        <ShapeView key={index} shape={shape} />
      ))}
    </div>
  );
}

function ShapeView({ shape }: { shape: SlideShape }) {
  const { t } = useTranslation();
  const { text, table, columns, picture, missing, line } = shape;
  const style: CSSProperties = {
    left: wide(shape.x),
    top: wide(shape.y),
    width: wide(shape.width),
    height: wide(shape.height),
    rotate: shape.turn ? `${shape.turn}deg` : undefined,
    background: shape.fill,
    border: line && `${wide(line.width)} solid ${line.color}`,
    borderRadius: shape.isRound ? (shape.width === shape.height ? '50%' : wide(0.012)) : undefined,
  };
  return (
    <div className="slides-preview__shape" style={style}>
      {picture && <img src={picture} alt="" />}
      {text && <TextView text={text} />}
      {missing && (
        <span className="slides-preview__missing">{t('previews.notDrawn', { kind: missing })}</span>
      )}
      {table && (
        <table>
          <colgroup>
            {columns?.map((width, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: columns keep their order
              <col key={index} style={{ width: `${(width / columns.reduce((a, b) => a + b, 0)) * 100}%` }} />
            ))}
          </colgroup>
          <tbody>
            {table.map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows keep their order
              <tr key={index} style={{ height: wide(row.height) }}>
                {row.cells.map((cell, at) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: cells keep their order
                  <td key={at} style={{ background: cell.fill }}>
                    <TextView text={cell.text} />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </div>
  );
}

function TextView({ text }: { text: SlideText }) {
  return (
    <div className="slides-preview__text" style={{ justifyContent: text.align }}>
      {text.paragraphs.map(({ runs, align, bullet, indent }, index) => (
        <p
          // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs keep their order
          key={index}
          style={{ textAlign: align as 'left', paddingLeft: wide((indent + (bullet ? 1 : 0)) * 0.022) }}
        >
          {bullet && runs.length > 0 && (
            <span
              className="slides-preview__bullet"
              style={{ fontSize: wide(runs[0]!.size), color: runs[0]!.color }}
            >
              {bullet}
            </span>
          )}
          {runs.map((run, at) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: runs keep their order
              key={at}
              style={{
                fontSize: wide(run.size),
                color: run.color,
                fontWeight: run.isBold ? 700 : undefined,
                fontStyle: run.isItalic ? 'italic' : undefined,
                textDecoration: run.isUnderlined ? 'underline' : undefined,
              }}
            >
              {run.text}
            </span>
          ))}
        </p>
      ))}
    </div>
  );
}
