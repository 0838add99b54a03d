/*
 * Shows a signed-out user why there are no pictures and offers a button to sign in; where that
 * leads is up to the caller, who passes onSignIn.
 */
import { Images } from 'lucide-react';
import { useTranslation } from '../language';
import { Button, EmptyState } from '../widgets';

/** In place of the gallery's prompts, which are for accounts only. */
export function PromptImagesSignIn({ onSignIn }: { onSignIn: () => void }) {
  const { t } = useTranslation();
  return (
    <EmptyState
      icon={<Images />}
      title={t('canvasTemplateMarket.imagesSignInTitle')}
      text={t('canvasTemplateMarket.imagesSignInDesc')}
      action={
        <Button size="large" tone="primary" onClick={onSignIn}>
          {t('account.signIn')}
        </Button>
      }
    />
  );
}
