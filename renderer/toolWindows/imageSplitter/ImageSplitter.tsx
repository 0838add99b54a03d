/*
 * Takes one picture, lays movable lines over it and offers the pieces between them as one zip for
 * download. The `img` element reports the pixel size once it has loaded. From then on each render
 * derives the cuts and pieces anew from `size` and `lines`, so they can't fall out of step with
 * the screen. The number fields change how many lines there are, the grid where they lie. `split`
 * fetches the picture, hands it with the pieces to a worker and counts the finished ones in
 * `done`.
 */
import { Image } from 'lucide-react';
import { useRef, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { Button, FieldError, FieldGroup, NumberField, offerDownload } from '../../widgets';
import { ToolDrop, ToolProgress, ToolSource, ToolWindow } from '../frame';
import { usePickedPicture } from '../videoTools';
import { SplitGrid, type SplitLines } from './SplitGrid';
import { cutsOf, evenLines, MOST_PARTS, piecesBetween, withParts } from './splitLines';
import { splitPicture } from './splitPicture';
import './ImageSplitter.css';

/**
 * Looks at the end of the path in either case: "a.JPG" passes, "a.png.txt" does not. Only dropped
 * files are tested with it.
 */
const PICTURES = /\.(png|jpe?g|webp|bmp|gif|avif)$/i;
const SIDES = ['rows', 'columns'] as const;

/** Cuts a picture into a grid of pieces, and hands them over as one archive. */
export function ImageSplitter() {
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, number>) => t(`tools.imageSplitter.${key}`, values);
  const picked = usePickedPicture();
  const [size, setSize] = useState<{ width: number; height: number }>();
  const [parts, setParts] = useState({ rows: 2, columns: 2 });
  // In percent, so the lines hold at whatever size the picture is shown. They stay empty until a
  // picture has loaded.
  const [lines, setLines] = useState<SplitLines>({ rows: [], columns: [] });
  const [error, setError] = useState('');
  // Also tells whether a run is on: undefined at rest, otherwise the count of finished pieces.
  // Hence `isBusy` compares with undefined, as 0 is already a run.
  const [done, setDone] = useState<number>();
  const work = useRef<AbortController>(undefined);
  const { file } = picked;
  const isBusy = done !== undefined;

  // The ends count as cuts: one line at 50 on 1000 pixels gives [0, 500, 1000], three cuts for two
  // columns. That is why the facts below take one off. Without a size there are no cuts and so no
  // pieces.
  const columns = size ? cutsOf(lines.columns, size.width) : [];
  const rows = size ? cutsOf(lines.rows, size.height) : [];
  const pieces = piecesBetween(columns, rows);

  /** What was said of another picture, or of the last attempt, no longer holds. */
  function begin(): void {
    setError('');
    // Until the next picture has loaded, this keeps the split button disabled and the grid hidden,
    // so no cuts are reckoned from the former size.
    setSize(undefined);
  }
  // Takes the first path and ignores the others; the default '' stands for an empty list and fails
  // the pattern.
  function drop([path = '']: string[]): void {
    if (isBusy) return;
    if (PICTURES.test(path)) {
      begin();
      void picked.take(path);
    } else setError(text('notPicture'));
  }

  async function split(): Promise<void> {
    if (!file || isBusy) return;
    setError('');
    setDone(0);
    // An aborted controller stays aborted, so each run needs one of its own.
    work.current = new AbortController();
    const { signal } = work.current;
    try {
      // The media server answers the program's own windows alone.
      const answer = await fetch(file.url, { credentials: 'include', signal });
      // `fetch` also resolves for answers such as 404; without this the error page would go to the
      // worker as a picture.
      if (!answer.ok) throw new Error(text('unreadable'));
      // The pieces are those of the render in which the button was pressed. The grid is hidden and
      // the fields are disabled during a run, so what is shown keeps matching them.
      const archive = await splitPicture(
        { picture: await answer.blob(), pieces },
        { signal, onProgress: setDone },
      );
      offerDownload(archive, 'split.zip', 'application/zip');
    } catch (reason) {
      // Cancelling rejects the fetch or the split as well, but it was asked for and leaves no
      // message.
      if (!signal.aborted) setError(messageOf(reason, text('failed')));
    }
    // Reached after success, failure and cancelling alike, since the `catch` throws nothing on.
    setDone(undefined);
  }

  const notice = <FieldError>{error || picked.error}</FieldError>;

  return (
    <ToolWindow
      route="image-splitter"
      onFiles={drop}
      input={
        file ? (
          <>
            <ToolSource
              name={file.name}
              facts={
                size && (
                  <>
                    {text('source', size)}
                    <br />
                    {text('grid', { columns: columns.length - 1, rows: rows.length - 1 })}
                  </>
                )
              }
              picture={file.url}
              changeLabel={text('again')}
              locked={isBusy}
              onChange={() => {
                begin();
                setLines({ rows: [], columns: [] });
                picked.clear();
              }}
            />
            {SIDES.map((side) => (
              <FieldGroup key={side} label={text(side)}>
                <NumberField
                  label={text(side)}
                  min={1}
                  max={MOST_PARTS}
                  value={parts[side]}
                  disabled={isBusy}
                  // "10" begins with a 1, for which no line would stay.
                  basis={lines[side]}
                  onChange={(count, before) => {
                    setParts({ ...parts, [side]: count });
                    // Reckons from `before`, not from `lines[side]`: [30] with ten parts keeps 30
                    // and puts eight lines behind it, while an empty list would give nine even
                    // ones.
                    setLines({ ...lines, [side]: withParts(before, count) });
                  }}
                />
              </FieldGroup>
            ))}
            <div className="tool-window__start">
              {isBusy ? (
                <ToolProgress
                  label={text('splitting')}
                  share={done / pieces.length}
                  onCancel={() => work.current?.abort()}
                >
                  {text('splitting')} {done}/{pieces.length}
                </ToolProgress>
              ) : (
                <Button tone="primary" size="main" disabled={!size} onClick={() => void split()}>
                  {text('split')}
                </Button>
              )}
              {notice}
            </div>
          </>
        ) : (
          notice
        )
      }
    >
      {file ? (
        <div className="split-stage">
          {file.url && (
            <div className="split-picture">
              <img
                src={file.url}
                alt={file.name}
                draggable={false}
                onError={() => setError(text('unreadable'))}
                onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
                  // The natural size is in the picture's own pixels, not those on screen; the
                  // pieces are cut in these.
                  setSize({ width, height });
                  // Each loaded picture starts with even lines, but with the counts last set: 2
                  // gives [50].
                  setLines({ rows: evenLines(parts.rows), columns: evenLines(parts.columns) });
                }}
              />
              {size && !isBusy && <SplitGrid lines={lines} onChange={setLines} />}
            </div>
          )}
        </div>
      ) : (
        <ToolDrop
          icon={<Image size={28} />}
          title={text('ask')}
          text={text('hint')}
          onClick={() => {
            begin();
            void picked.pick();
          }}
        />
      )}
    </ToolWindow>
  );
}
