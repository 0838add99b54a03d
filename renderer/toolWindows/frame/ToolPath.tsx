import { Folder } from 'lucide-react';
import { useTranslation } from '../../language';
import { showInFolder } from '../../stores';

/** Where the files of the last export lie; a press opens their folder. It stays while the next export is prepared. */
export function ToolPath({ path }: { path: string }) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      className="tool-path"
      title={t('previews.showInFolder')}
      onClick={() => void showInFolder({ path })}
    >
      <Folder size={14} />
      <span className="tl-one-line">{path}</span>
    </button>
  );
}
