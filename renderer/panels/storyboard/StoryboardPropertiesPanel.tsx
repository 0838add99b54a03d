import { useCanvasStore } from '../../stores';
import type { NodePanelProps } from '../panelTypes';
import { ShotPanel } from './ShotPanel';
import { ShotsPanel } from './ShotsPanel';

/** The shots of a storyboard, or the one that is chosen in its table or in the list. */
export function StoryboardPropertiesPanel(props: NodePanelProps<'storyboard'>) {
  const shotId = useCanvasStore((canvas) => canvas.selectedShotId);
  const shot = props.data.shots.find(({ id }) => id === shotId);
  return shot ? <ShotPanel key={shot.id} {...props} shot={shot} /> : <ShotsPanel {...props} />;
}
