import type { CanvasValidationIssue } from '../../../common/canvas';
import { getVoiceCatalogPromptSuffix } from '../../settings';

/** The voices to choose from, for an agent whose choice was refused: not all know them from the start. */
export function offerVoices(errors: readonly CanvasValidationIssue[]): { voices?: string } {
  const isRefused = errors.some(({ path }) => path.endsWith('.data.voice'));
  const voices = isRefused && getVoiceCatalogPromptSuffix();
  return voices ? { voices } : {};
}
