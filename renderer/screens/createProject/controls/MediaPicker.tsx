import { CirclePlay, FileText, Plus, X } from 'lucide-react';
import { type CSSProperties, type ReactNode, useId, useState } from 'react';
import { filterFilesByAccept, isImageFile, isVideoFile } from '../../../../common/createProject';
import { useTranslation } from '../../../language';
import { joinClassNames, Notice, useObjectUrl } from '../../../widgets';
import { explainUnusable } from '../explainUnusable';
import './MediaPicker.css';

/** Degrees by which the cards of the stack are turned, over and over. */
const MEDIA_CARD_TILTS = [-7, 6, -5, 5, -6, 4, -4, 6, -5, 5];

interface MediaPickerProps {
  label: string;
  hint: string;
  files: File[];
  onChange: (files: File[]) => void;
  /** As a file input takes it: "image/*,video/*". */
  accept: string;
  /** More are left out. Without it the picker holds one file, and the next takes its place. */
  maxFiles?: number;
}

/** A fanned stack of picked pictures and videos. */
export function MediaPicker({ label, hint, files, onChange, accept, maxFiles }: MediaPickerProps) {
  const { t } = useTranslation();
  const labelId = useId();
  const unusable = explainUnusable(files.map(({ name }) => name));

  function add(picked: FileList) {
    const fitting = filterFilesByAccept([...picked], accept);
    if (fitting.length === 0) return;
    onChange(maxFiles ? [...files, ...fitting].slice(0, maxFiles) : fitting.slice(0, 1));
  }

  return (
    <section
      className="create-project-media"
      aria-labelledby={labelId}
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => {
        event.preventDefault();
        // A project that is being made takes no more.
        if (!event.currentTarget.matches(':disabled *')) add(event.dataTransfer.files);
      }}
    >
      <h4 id={labelId} className="tl-field__label">
        {label}
      </h4>
      <ul className="create-project-media__stack">
        {files.map((file, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be there twice
          <Card key={at} tilt={MEDIA_CARD_TILTS[at % MEDIA_CARD_TILTS.length]}>
            <Thumbnail file={file} />
            <button
              type="button"
              className="create-project-media__remove"
              aria-label={`${t('common.delete')} ${file.name}`}
              title={`${t('common.delete')} ${file.name}`}
              onClick={() => onChange(files.filter((_, other) => other !== at))}
            >
              <X size={12} />
            </button>
          </Card>
        ))}
        {files.length < (maxFiles ?? 2) && (
          <Card tilt={files.length % 2 === 0 ? 5 : -5} isEmpty={files.length === 0}>
            <label className="create-project-media__add">
              <Plus size={18} strokeWidth={1.6} />
              <input
                type="file"
                className="tl-visually-hidden"
                aria-label={hint}
                accept={accept}
                multiple={maxFiles !== undefined}
                onChange={(event) => {
                  if (event.target.files) add(event.target.files);
                  // The same file can be picked again after it was removed.
                  event.target.value = '';
                }}
              />
            </label>
          </Card>
        )}
      </ul>
      <p className="tl-field__hint">{hint}</p>
      {unusable && <Notice tone="warning">{unusable}</Notice>}
    </section>
  );
}

function Card({ tilt, isEmpty, children }: { tilt?: number; isEmpty?: boolean; children: ReactNode }) {
  return (
    <li
      className={joinClassNames(
        'create-project-media__place',
        isEmpty && 'create-project-media__place--with-ghosts',
      )}
    >
      <div className="create-project-media__card" style={{ '--tilt': `${tilt}deg` } as CSSProperties}>
        {children}
      </div>
    </li>
  );
}

function Thumbnail({ file }: { file: File }) {
  const address = useObjectUrl(file);
  // Some kinds of pictures are taken but cannot be drawn here.
  const [isDrawable, setIsDrawable] = useState(true);
  if (isImageFile(file) && isDrawable) {
    return address && <img src={address} alt={file.name} onError={() => setIsDrawable(false)} />;
  }
  const Icon = isVideoFile(file) ? CirclePlay : FileText;
  return (
    <span className="create-project-media__file" title={file.name}>
      <Icon size={18} strokeWidth={1.6} />
      <span className="tl-few-lines">{file.name}</span>
    </span>
  );
}
