/*
 * Takes a film by button or by drag and drop and passes it on to the parent, keeping only whether
 * something is being dragged over it.
 */
import { Film } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../../../language';
import { Button, joinClassNames } from '../../../../widgets';

interface UploadCardProps {
  onChoose: () => void;
  onDrop: (file: File) => void;
}

export function UploadCard({ onChoose, onDrop }: UploadCardProps) {
  const { t } = useTranslation();
  const [isOver, setIsOver] = useState(false);
  const text = (key: string) => t(`createProject.viralReplicate.${key}`);
  return (
    <section
      aria-label={text('uploadSectionTitle')}
      className={joinClassNames(
        'create-project-wizard__vudezi-source tl-hollow',
        isOver && 'create-project-wizard__vudezi-source--drag-over',
      )}
      onDragOver={(event) => {
        // Browsers allow a drop only where dragover has been prevented.
        event.preventDefault();
        setIsOver(true);
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // Moving onto the icon or the button inside also fires dragleave, so the highlight goes
        // only when the pointer has really left the section.
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
      }}
      onDrop={(event) => {
        event.preventDefault();
        setIsOver(false);
        // Only the first of several files is taken; dragged text brings none.
        const [file] = event.dataTransfer.files;
        if (file) onDrop(file);
      }}
    >
      <Film size={24} />
      <strong>{text('uploadSectionTitle')}</strong>
      <span>{text('uploadSectionHint')}</span>
      <Button tone="primary" onClick={onChoose}>
        {text('chooseVideo')}
      </Button>
    </section>
  );
}
