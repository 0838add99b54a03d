import { Check, RefreshCw } from 'lucide-react';
import { useContext, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { IconButton, SearchField, Spinner, useExpiry } from '../../widgets';
import { LibrarySlots } from './LibrarySlots';

interface LibraryToolsProps {
  /** How much there is to see, in words. */
  count: string | undefined;
  search?: { label: string; value: string; onChange: (text: string) => void };
  refreshLabel: string;
  /** The list comes from the hosted service alone, without which there is nothing to refresh it from. */
  isHosted?: boolean;
  isRefreshing: boolean;
  /** Why the last refresh brought nothing; the list has stayed. */
  failure?: string | null | false;
  onRefresh: () => void;
}

/** What looks through the open tab, in the head of the page. */
export function LibraryTools(props: LibraryToolsProps) {
  const { count, search, refreshLabel, isHosted, isRefreshing, failure, onRefresh } = props;
  const { t } = useTranslation();
  const { tools } = useContext(LibrarySlots);
  const hasSucceeded = useSuccess(isRefreshing, Boolean(failure));
  if (!tools) return null;
  return createPortal(
    <>
      {failure && (
        <span role="alert" title={failure}>
          {t('editingLibrary.refreshFailed')}
        </span>
      )}
      <span className="tl-figures" role="status">
        {count}
      </span>
      {search && <SearchField {...search} />}
      {(!isHosted || hasHostedService()) && (
        <IconButton
          label={refreshLabel}
          disabled={isRefreshing}
          onClick={() => {
            hasSucceeded.begin();
            onRefresh();
          }}
        >
          {isRefreshing ? (
            <Spinner />
          ) : hasSucceeded.isShown ? (
            <Check size={16} className="library-tools__done" />
          ) : (
            <RefreshCw size={16} />
          )}
        </IconButton>
      )}
    </>,
    tools,
  );
}

const SUCCESS_SHOWN_MS = 2000;

/** A refresh that brings nothing new would else look like one that did nothing. */
function useSuccess(isRefreshing: boolean, hasFailed: boolean) {
  const [state, setState] = useState<'idle' | 'asked' | 'shown'>('idle');
  useEffect(() => {
    if (!isRefreshing) setState((before) => (before === 'asked' && !hasFailed ? 'shown' : 'idle'));
  }, [isRefreshing, hasFailed]);
  useExpiry(state === 'shown', SUCCESS_SHOWN_MS, () => setState('idle'));
  return { isShown: state === 'shown', begin: () => setState('asked') };
}
