import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import type { SfxCatalog } from './useSfxCatalog';
import './SfxPages.css';

/** Which page of the sound library is shown, and the way to the next; for a foot that has room for all three. */
export function SfxPages({ catalog }: { catalog: SfxCatalog }) {
  const { t } = useTranslation();
  const { page, pageCount, shown, isLoading, turnTo } = catalog;
  return (
    <>
      <span className="sfx-pages__place tl-figures">
        {t('canvas.aiSfx.pageInfo', { page: page + 1, totalPages: pageCount, total: shown?.total })}
      </span>
      <Button disabled={isLoading || page === 0} onClick={() => turnTo(page - 1)}>
        {t('canvas.aiSfx.pagePrev')}
      </Button>
      <Button disabled={isLoading || page + 1 >= pageCount} onClick={() => turnTo(page + 1)}>
        {t('canvas.aiSfx.pageNext')}
      </Button>
    </>
  );
}
