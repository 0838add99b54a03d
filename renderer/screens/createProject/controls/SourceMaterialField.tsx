/*
 * Lets the user pick a text file, reads it and hands the caller either its content or the problem
 * that kept it from being taken. The caller owns the material; this field remembers just the last
 * file picked, to tell a late read from the current one. A picked file stays in view with its
 * problem until it is cleared or another one replaces it.
 */
import { BookOpenText, FilePlus2 } from 'lucide-react';
import { useRef } from 'react';
import { countCodePoints, SOURCE_MATERIAL_MAX_CHARS } from '../../../../common/createProject';
import { SOURCE_MATERIAL_KINDS } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { Button, FieldGroup } from '../../../widgets';
import type { SourceMaterial } from '../ProjectDraft';
import { readSourceMaterial } from '../readSourceMaterial';
import { OptionChips } from './OptionChips';
import './SourceMaterialField.css';

interface SourceMaterialFieldProps {
  value: SourceMaterial | undefined;
  onChange: (material: SourceMaterial | undefined) => void;
}

/** Takes the novel or screenplay that a short drama is made from. */
export function SourceMaterialField({ value, onChange }: SourceMaterialFieldProps) {
  const { t } = useTranslation();
  const input = useRef<HTMLInputElement>(null);
  /** Of two files picked in a row, the slower one must not win. */
  const lastPick = useRef<File>(undefined);
  // Passes the length limit along with every text, so that a message can name it.
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`createProject.shortDrama.sourceMaterial.${key}`, { max: SOURCE_MATERIAL_MAX_CHARS, ...values });

  // The material changes after the read has ended; until then the earlier file stays in view.
  async function pick(file: File) {
    lastPick.current = file;
    const fileName = file.name;
    const read = await readSourceMaterial(file);
    // Clearing also fails this test, so a read that is still under way cannot bring back what was
    // removed.
    if (lastPick.current !== file) return;
    // A readable file takes over the kind chosen before, or starts as a novel; one with a problem
    // is stored without a kind.
    onChange('content' in read ? { fileName, kind: value?.kind ?? 'novel', ...read } : { fileName, ...read });
  }

  function clear() {
    lastPick.current = undefined;
    onChange(undefined);
  }

  return (
    <FieldGroup label={text('label')}>
      <input
        ref={input}
        type="file"
        hidden
        accept=".txt,.md,text/plain,text/markdown"
        onChange={(event) => {
          // Taken before the input is emptied below. Emptying it makes the browser report a change
          // even when the same file is picked again, say after it was corrected.
          const file = event.target.files?.[0];
          if (file) void pick(file);
          event.target.value = '';
        }}
      />
      <div className="create-project-source">
        <Button onClick={() => input.current?.click()}>
          <FilePlus2 size={16} />
          {text('choose')}
        </Button>
        {value && (
          <>
            <span className="create-project-source__file">
              <BookOpenText size={16} />
              {'content' in value
                ? text('selected', { name: value.fileName, count: countCodePoints(value.content) })
                : value.fileName}
            </span>
            <Button tone="quiet" onClick={clear}>
              {text('clear')}
            </Button>
          </>
        )}
      </div>
      <span className="tl-field__hint">{text('hint')}</span>
      {value && 'problem' in value && (
        <span className="tl-field__error" role="alert">
          {text(value.problem)}
        </span>
      )}
      {value && (
        <OptionChips
          label={text('kindLabel')}
          options={SOURCE_MATERIAL_KINDS}
          labelOf={(kind) => text(kind === 'novel' ? 'kindNovel' : 'kindScreenplay')}
          value={value.kind}
          onChange={(kind) => onChange({ ...value, kind })}
        />
      )}
    </FieldGroup>
  );
}
