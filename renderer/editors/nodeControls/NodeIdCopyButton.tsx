/*
 * Copies a node's id to the clipboard and shows a check mark for a while. A successful write
 * raises a counter, a counter above zero changes icon and label, and its expiry sets it back to
 * zero.
 */
import { Check, Copy } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { IconButton, joinClassNames, useExpiry } from '../../widgets';

const COPIED_SHOWN_MS = 1500;

export function NodeIdCopyButton({ nodeId }: { nodeId: string }) {
  const { t } = useTranslation();
  /** Counts the copies, so that each begins its time anew. */
  const [copies, setCopies] = useState(0);
  useExpiry(copies, COPIED_SHOWN_MS, () => setCopies(0));

  const isCopied = copies > 0;
  return (
    <IconButton
      label={isCopied ? t('canvas.nodeIdCopied') : nodeId}
      className={joinClassNames('node-id-copy-btn', isCopied && 'node-id-copy-btn--copied')}
      aria-label={t('canvas.copyNodeId')}
      onClick={() => {
        // A refused write is swallowed and leaves the counter as it was.
        navigator.clipboard.writeText(nodeId).then(
          () => setCopies((before) => before + 1),
          () => {},
        );
      }}
    >
      {isCopied ? <Check size={16} /> : <Copy size={16} />}
    </IconButton>
  );
}
