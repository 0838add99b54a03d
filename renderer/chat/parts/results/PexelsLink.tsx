import { useTranslation } from '../../../language';

const PEXELS_HOME = 'https://www.pexels.com';

/** The service asks to be named beside what it has found. */
export function PexelsLink() {
  const { t } = useTranslation();
  return (
    <a href={PEXELS_HOME} target="_blank" rel="noopener noreferrer">
      {t('assets.pexels.poweredBy')}
    </a>
  );
}
