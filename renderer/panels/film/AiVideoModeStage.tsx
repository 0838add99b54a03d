/*
 * Shows the pictures of a film in one of four layouts, chosen anew on each render from their
 * number alone. It keeps no state: adding and removing are handed to the parent, and the next
 * layout appears when the changed list comes back as a property. Captions, slots and the button
 * for the next step all read the same mode, so they change together.
 */
import { ArrowRight, Film, Plus } from 'lucide-react';
import { useTranslation } from '../../language';
import { Badge, Button } from '../../widgets';
import { AddPicture, PictureSlot } from '../fields';
import { videoImageModeForCount } from './videoMode';
import './AiVideoModeStage.css';

interface AiVideoModeStageProps {
  pictures: readonly string[];
  onAdd(): void;
  onRemove(position: number): void;
}

/** The pictures of a film, laid out in the way the film uses them. One more or less leads to the next way. */
export function AiVideoModeStage({ pictures, onAdd, onRemove }: AiVideoModeStageProps) {
  const { t } = useTranslation();
  const count = pictures.length;
  // The mode is also part of the translation keys below. The layouts draw slot 0 and slot 1
  // without a check, so a mode must only be given for a count that has those pictures.
  const mode = videoImageModeForCount(count);
  const text = (key: string, values = {}) => t(`canvas.aiVideo.imageMode.${key}`, values);

  const captionAt = (position: number) => {
    if (mode === 'img2video') return text('thumb.referenceImage');
    if (mode === 'firstTail') return text(position === 0 ? 'thumb.firstFrame' : 'thumb.lastFrame');
    return position === 0 ? text('thumb.backgroundImage') : text('thumb.referenceImageN', { n: position });
  };
  // The key joins place and address. The address alone would clash when a picture is in the list
  // twice; the place alone would let a slot live on with another picture after a removal.
  const slot = (position: number) => (
    <PictureSlot
      key={`${position} ${pictures[position]}`}
      url={pictures[position]!}
      caption={captionAt(position)}
      isLarge={mode !== 'reference'}
      onRemove={() => onRemove(position)}
    />
  );
  const next = (label: string) => (
    <Button onClick={onAdd}>
      <Plus size={16} />
      {label}
    </Button>
  );

  // Keyed by mode, so that a change of layout builds the stage afresh instead of reusing the
  // elements of the one before.
  return (
    <div className="mode-stage" key={mode}>
      <div className="mode-stage__head">
        <b>{text(`${mode}.label`)}</b>
        <Badge>{text(`${mode}.badge`)}</Badge>
        <span className="mode-stage__flow" aria-hidden>
          {count === 0 ? text('flow.inputText') : text('flow.inputImage', { count })}
          <ArrowRight size={14} />
          <Film size={14} />
          <ArrowRight size={14} />
          {text('flow.output')}
        </span>
      </div>
      <p className="mode-stage__hint">{text(`${mode}.hint`)}</p>
      {mode === 'text2video' && (
        <div className="tl-hollow mode-stage__none">
          <p>{text('text2video.emptyCaption')}</p>
          {next(text('text2video.addImage'))}
        </div>
      )}
      {mode === 'img2video' && (
        <>
          {slot(0)}
          {next(text('img2video.advanceToTail'))}
        </>
      )}
      {mode === 'firstTail' && (
        <>
          <div className="mode-stage__frames">
            {slot(0)}
            <ArrowRight size={16} aria-hidden />
            {slot(1)}
          </div>
          {next(text('firstTail.advanceToReference'))}
        </>
      )}
      {mode === 'reference' && (
        <div className="picture-slots">
          {pictures.map((_, position) => slot(position))}
          <AddPicture label={text('reference.addImage')} hasCaption onAdd={onAdd} />
        </div>
      )}
    </div>
  );
}
