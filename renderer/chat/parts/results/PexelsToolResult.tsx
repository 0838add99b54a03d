/*
 * Reads a stock search answer and shows it as a card that can open the picker. Items that came
 * through incomplete are filtered out first, and if none is left the card only says that nothing
 * was found. The search record is untyped, so each field is checked before use and has a default.
 * Confirming and cancelling both just close the picker; the import itself happens inside it.
 */
import { Images } from 'lucide-react';
import { useState } from 'react';
import { isPlainObject, textOf } from '../../../../common/json';
import { useTranslation } from '../../../language';
import { useProjectStore } from '../../../stores';
import { Button, type PexelsItem } from '../../../widgets';
import { ResultCard } from '../ResultCard';
import { PexelsLink } from './PexelsLink';
import { PexelsPickerModal } from './PexelsPickerModal';

interface PexelsToolResultProps {
  toolName: string;
  result: Record<string, unknown>;
  /** What was searched for. */
  query?: string;
}

/** Stock photos or films that an agent has found, to choose from. */
export function PexelsToolResult({ toolName, result, query = '' }: PexelsToolResultProps) {
  const { t, language } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  // Undefined while no project is active. The picker still opens then, but its import button stays
  // disabled.
  const projectId = useProjectStore((state) => state.activeProject?.id);
  // Every name but the one for photos is taken for films, so a further tool of this family needs
  // its own case here.
  const type = toolName === 'pexels_select_photos' ? 'photo' : 'video';
  // The first field that is a list is used, photos before videos, even if that list is empty. With
  // neither there is an empty list.
  const found = [result.photos, result.videos].find(Array.isArray) ?? [];
  const items = found.filter(isWhole);
  const { totalResults, page } = result;

  // This is also reached when items came but not one of them was whole.
  if (items.length === 0) {
    return (
      <ResultCard
        sign={<Images size={20} />}
        title={t('assets.pexels.toolResultNoResults')}
        detail={<PexelsLink />}
      />
    );
  }
  // The total is what the search reported, which can differ from the number of items in the
  // picker. It reads 0 if the answer gives no number.
  const total = typeof totalResults === 'number' ? totalResults : 0;
  return (
    <>
      <ResultCard
        sign={<Images size={20} />}
        title={t('assets.pexels.toolResultTitle', { query })}
        detail={
          <>
            {t('assets.pexels.toolResultMeta', {
              total: total.toLocaleString(language),
              type: t(`assets.pexels.${type}s`),
              page: typeof page === 'number' ? page : 1,
            })}
            {' · '}
            <PexelsLink />
          </>
        }
      >
        <Button onClick={() => setOpen(true)}>
          {t(`assets.pexels.viewAndSelect${type === 'photo' ? 'Photos' : 'Videos'}`)}
        </Button>
      </ResultCard>
      {isOpen && (
        <PexelsPickerModal
          items={items}
          type={type}
          projectId={projectId}
          onConfirm={() => setOpen(false)}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

/** A long answer may have been cut in the middle of an item. */
function isWhole(item: unknown): item is PexelsItem {
  // The id carries selection and import status in the picker, and the download address goes into
  // the import request, so an item lacking either could not be taken.
  return (
    isPlainObject(item) &&
    typeof item.id === 'number' &&
    textOf(item.thumbnailUrl) !== undefined &&
    textOf(item.downloadUrl) !== undefined
  );
}
