import { isSame } from '../../../common/json';
import type { AnchorStatus } from '../../../common/series';
import { type BackgroundTask, type TaskStatus, UNFINISHED } from '../../../common/tasks';
import {
  setCharacterAnchorImage,
  setCharacterAnchorStatus,
  setLocationVariantAnchorImage,
  setLocationVariantAnchorStatus,
} from '../../projects';
import { taskQueueService } from '../../tasks';

/** The character or place of a series whose reference picture a task makes. */
type Anchor =
  | { kind: 'character'; projectId: string; characterId: string }
  | { kind: 'location'; projectId: string; locationId: string; variantId: string };

export async function showNewAnchor(args: BackgroundTask['args'], assetUrl: string): Promise<void> {
  const anchor = anchorOf(args);
  if (anchor?.kind === 'character') {
    await setCharacterAnchorImage(anchor.projectId, anchor.characterId, assetUrl);
  } else if (anchor) {
    await setLocationVariantAnchorImage(anchor.projectId, anchor.locationId, anchor.variantId, assetUrl);
  }
}

/** An anchor whose task failed or was cancelled, even before it ran, must not seem to be on its way for ever. */
export async function settleAnchorOnTaskEnd(task: BackgroundTask): Promise<void> {
  const anchor = task.type === 'generate-image' ? anchorOf(task.args) : undefined;
  if (!anchor || task.status === 'completed' || isMadeAnew(anchor)) return;
  await setStatus(anchor, 'failed');
}

/** Whoever orders an anchor says so before; only a retry, from the list of tasks, knows nothing of it. */
export function showAnchorRetried({ args }: BackgroundTask): void {
  const anchor = args.retryOf ? anchorOf(args) : undefined;
  // A card that is gone has nothing to show; the task will say so.
  if (anchor) void setStatus(anchor, 'generating').catch(() => undefined);
}

function setStatus(anchor: Anchor, status: AnchorStatus): Promise<unknown> {
  return anchor.kind === 'character'
    ? setCharacterAnchorStatus(anchor.projectId, anchor.characterId, status)
    : setLocationVariantAnchorStatus(anchor.projectId, anchor.locationId, anchor.variantId, status);
}

/** Whether another task for the same anchor is on its way: then that one settles it. */
function isMadeAnew(anchor: Anchor): boolean {
  return tasksOf(anchor, UNFINISHED).length > 0;
}

/** The tasks for the anchor that these arguments order, oldest first. */
export function tasksOfAnchor(
  args: BackgroundTask['args'],
  status?: readonly TaskStatus[],
): BackgroundTask[] {
  const anchor = anchorOf(args);
  return anchor ? tasksOf(anchor, status) : [];
}

function tasksOf(anchor: Anchor, status?: readonly TaskStatus[]): BackgroundTask[] {
  return taskQueueService
    .getQueue({ type: 'generate-image', projectId: anchor.projectId, status })
    .filter(({ args }) => isSame(anchorOf(args), anchor));
}

function anchorOf(args: BackgroundTask['args']): Anchor | undefined {
  const { anchorKind, projectId, characterId, locationId, timeVariantId } = args as Record<string, string>;
  if (!projectId) return undefined;
  if (anchorKind === 'character' && characterId) return { kind: 'character', projectId, characterId };
  if (anchorKind === 'location' && locationId && timeVariantId) {
    return { kind: 'location', projectId, locationId, variantId: timeVariantId };
  }
  return undefined;
}
