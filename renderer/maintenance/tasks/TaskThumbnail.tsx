/*
 * Draws the small picture beside a task's name: a thumbnail for a finished image or video, else an
 * icon for its type. Sound has nothing to show, so it keeps the icon.
 */
import { AudioLines, Film, Image, type LucideIcon, Type } from 'lucide-react';
import type { MediaTaskItem } from '../../../common/tasks';
import { Thumbnail } from '../../widgets';
import { mediumOfTask } from './taskMedium';

const WIDTH = 56;

/**
 * A type without an entry gets the sound icon, so a new type that makes no sound needs its own
 * row.
 */
const SIGNS: Partial<Record<MediaTaskItem['queueType'], LucideIcon>> = {
  'generate-image': Image,
  'generate-text': Type,
  'generate-reverse-prompt': Type,
  'generate-video': Film,
  'video-vudezi': Film,
  'zeravuraru-render': Film,
};

/** What the task has made, in small; a sign of its kind while there is nothing to see. */
export function TaskThumbnail({ task }: { task: MediaTaskItem }) {
  const medium = mediumOfTask(task);
  const Sign = SIGNS[task.queueType] ?? AudioLines;
  const sign = <Sign size={16} />;
  return (
    <span className="media-task__picture">
      {medium && medium.kind !== 'audio' ? (
        <Thumbnail url={medium.url} width={WIDTH}>
          {sign}
        </Thumbnail>
      ) : (
        sign
      )}
    </span>
  );
}
