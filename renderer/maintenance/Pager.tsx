/*
 * Draws previous and next buttons around a page count, and leaves the loading of the page to its
 * owner through `onChange`.
 */
import { useTranslation } from '../language';
import { Button } from '../widgets';
import './Pager.css';

interface PagerProps {
  /** From 0. */
  page: number;
  /** Rows of a page. */
  size: number;
  total: number;
  disabled?: boolean;
  onChange: (page: number) => void;
}

/** Leads through a table that has more than one page. */
export function Pager({ page, size, total, disabled, onChange }: PagerProps) {
  const { t, language } = useTranslation();
  // Exactly one full page needs no pager either: 20 rows of size 20 draw nothing, nor does an
  // empty table.
  if (total <= size) return null;
  // 45 rows of size 20 make 3 pages, numbered 0 to 2 here and shown as 1 to 3. On page 2 the next
  // button is off, since 2 + 1 >= 3; the comparison also holds for a page beyond the end after
  // rows have gone.
  const totalPages = Math.ceil(total / size);
  return (
    <div className="pager">
      <Button disabled={disabled || page === 0} onClick={() => onChange(page - 1)}>
        {t('mediaTasks.pagination.prevPage')}
      </Button>
      <span className="tl-figures">
        {t('mediaTasks.pagination.pageInfo', {
          page: page + 1,
          totalPages,
          total: total.toLocaleString(language),
        })}
      </span>
      <Button disabled={disabled || page + 1 >= totalPages} onClick={() => onChange(page + 1)}>
        {t('mediaTasks.pagination.nextPage')}
      </Button>
    </div>
  );
}
