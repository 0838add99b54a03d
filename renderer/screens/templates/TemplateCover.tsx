import { useEffect, useState } from 'react';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { Thumbnail } from '../../widgets';

interface TemplateCoverProps {
  item: CanvasTemplateSummary;
  width: number;
  /** Called when it cannot be loaded: its address may have ended. `item` then brings another. */
  onEnded: () => void;
}

/** The still of a template. One that is shown stays, also when its list has brought a newer address. */
export function TemplateCover({ item, width, onEnded }: TemplateCoverProps) {
  const newest = item.coverThumbnailUrl;
  const [address, setAddress] = useState(newest);
  // Signed in meanwhile.
  if (!address && newest) setAddress(newest);
  if (!address) return null;
  return (
    <Thumbnail url={address} width={width}>
      <Ended
        key={newest}
        isRenewed={newest !== address}
        onRenewed={() => setAddress(newest)}
        onEnded={onEnded}
      />
    </Thumbnail>
  );
}

/** Stands in the place of a cover that could not be loaded. */
function Ended(props: { isRenewed: boolean; onRenewed: () => void; onEnded: () => void }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each address
  useEffect(() => {
    if (props.isRenewed) props.onRenewed();
    else props.onEnded();
  }, []);
  return null;
}
