import { useState } from 'react';
import { useTranslation } from '../../language';
import { ProjectPreview } from '../previews/VideoPreview';
import { ChoiceBar } from './ChoiceBar';
import { PublishPreview } from './PublishPreview';

/** What comes out of a project: its film, or its article with the way to the platforms. */
export function PreviewTabs() {
  const { t } = useTranslation();
  const [shown, setShown] = useState<'video' | 'article'>('video');
  const choice = (
    <ChoiceBar
      label={t('sidebar.preview')}
      value={shown}
      onChange={setShown}
      options={[
        { value: 'video', label: t('videoPreview.title') },
        { value: 'article', label: t('pipeline.publishPreviewTitle') },
      ]}
    />
  );
  return shown === 'video' ? <ProjectPreview title={choice} /> : <PublishPreview title={choice} />;
}
