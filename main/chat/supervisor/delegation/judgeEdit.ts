import { buildCompleteMilestone, buildErrorMilestone } from '../../../../common/chat';
import { isUntouchedComposition } from '../../../../common/compositions';
import { isPlainObject } from '../../../../common/json';
import type { DelegationReport } from '../../../../platform/agents';
import { listMissingMedia } from '../../../compositions';
import { findPlace } from '../../../projects';
import { translateMain } from '../../../requests';
import {
  checkEditDelegationProof,
  EDIT_TOOL_IDS,
  findWriteRefusal,
  listSuccessfulToolNames,
  listWrittenFiles,
  selectDelegationProof,
} from '../../../tools';
import { type BegunDelegation, type DelegationRun, type DelegationVerdict, failed } from './DelegationRun';
import { readFilmPage } from './readFilmPage';
import {
  buildFilesWrittenFeedback,
  buildMissingMediaFeedback,
  CHANGE_DECLINED,
  FILM_UNCHANGED,
} from './texts';

/**
 * An editor has changed the page of the film, found it right as it is, or written files beside it. Only the orchestrator
 * knows what was wanted.
 */
export async function judgeEdit(
  run: DelegationRun,
  begun: BegunDelegation,
  { agentKey, toolResults, proof: preferred, end }: DelegationReport,
  text: string,
): Promise<DelegationVerdict> {
  const fail = (told: string, feedback?: string): DelegationVerdict => {
    run.showMilestone(buildErrorMilestone(agentKey, told));
    return { ...failed(told, feedback), isUnchanged: !isEdited };
  };
  /** Beside a film that is as it was, the card names what else was written. */
  const succeed = (feedback?: string, files: readonly string[] = []): DelegationVerdict => {
    const isUnchanged = (!isEdited && files.length === 0) || undefined;
    const fileName = files.join(', ') || undefined;
    run.showMilestone({ ...buildCompleteMilestone(agentKey), fileName, isUnchanged });
    return { outcome: 'success', text, feedback, isUnchanged };
  };
  const proof = selectDelegationProof({ preferred, toolResults });
  const check = checkEditDelegationProof({ proof, text, toolNames: listSuccessfulToolNames(toolResults) });
  const page = await readFilmPage(run);
  // Some tools change the page without a proof, and the page itself is the best one.
  const isEdited = check.ok || (begun.page !== undefined && page !== undefined && page !== begun.page);
  const isDeclined = toolResults.some(({ result }) => isPlainObject(result) && result.declined === true);
  if (!isEdited && isDeclined) return succeed(CHANGE_DECLINED);

  const missing = await listMissingMedia(await findPlace(run.projectId, run.episodeId));
  if (missing.length > 0) {
    const names = missing.join(', ');
    return fail(translateMain('chatRuns.filesMissing', { names }), buildMissingMediaFeedback(names));
  }
  if (isEdited) {
    await begun.keepCut?.();
    return succeed();
  }

  // Who tried in vain has not found the film right as it is.
  const isMeant = !proof && end === 'whole' && !findWriteRefusal(toolResults, EDIT_TOOL_IDS);
  const hasFilm = page !== undefined && !isUntouchedComposition(page);
  const left = isMeant && hasFilm ? ((await begun.keepCut?.()) ?? []) : [];
  if (left.length > 0) {
    return fail(translateMain('chatRuns.notCutIn', { names: left.join(', ') }), FILM_UNCHANGED);
  }
  const files = isMeant ? await listWrittenFiles(run.projectId, toolResults) : [];
  if (files.length > 0) return succeed(buildFilesWrittenFeedback(files), files);
  if (isMeant && hasFilm) return succeed(FILM_UNCHANGED);
  return fail(translateMain('chatRuns.nothingEdited'), check.ok ? undefined : check.reason);
}
