/*
 * Shows the text of a breakdown file, either as a readable brief or as a notice that tells why it
 * can't be read. Reading and checking happen in readBrief, which hands back a brief or an error
 * instead of throwing, so a broken file doesn't break the page.
 */
import { useMemo } from 'react';
import { z } from 'zod';
import { parseVudeziBrief, type VudeziBrief } from '../../../common/breakdown';
import { messageOf } from '../../../common/errors';
import { parseJson } from '../../../common/json';
import { useTranslation } from '../../language';
import { Notice } from '../../widgets';
import { VudeziBriefViewer } from './VudeziBriefViewer';

/** The breakdown of a reference video, or what is wrong with its file. */
export function VudeziBriefFileView({ content }: { content: string }) {
  const { t } = useTranslation();
  const { brief, error } = useMemo(() => readBrief(content), [content]);
  if (brief) return <VudeziBriefViewer brief={brief} />;
  // An empty error message also gives way to the general text, hence `||` and not `??`.
  return (
    <div className="tl-sheet vudezi-brief">
      <Notice tone="danger">
        <span className="vudezi-brief__error">{error || t('fileEditor.vudeziBrief.parseError')}</span>
      </Notice>
    </div>
  );
}

function readBrief(content: string): { brief?: VudeziBrief; error?: string } {
  try {
    return { brief: parseVudeziBrief(parseJson(content)) };
  } catch (error) {
    // A schema error can hold several issues, and prettifyError lays them out as one readable
    // text.
    return { error: error instanceof z.ZodError ? z.prettifyError(error) : messageOf(error, '') };
  }
}
