import type { LucideIcon } from 'lucide-react';
import './AssetTile.css';

/** Stands for what has no picture: quiet, on the panel's colour. */
export function AssetTile({ Icon, text }: { Icon: LucideIcon; text: string }) {
  return (
    <span className="asset-tile">
      <Icon size={28} strokeWidth={1.4} />
      {text}
    </span>
  );
}
