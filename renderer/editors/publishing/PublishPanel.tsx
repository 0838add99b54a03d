/*
 * Gathers what publishing needs beside the article: the checklist, cover, platforms, mode, publish
 * button and outcome. Targets, mode and outcome are read from the publications store under the key
 * of the place, and choices are written back there with change. The checks, the cover and the
 * publishing itself come from the caller, so this panel decides only whether the button may be
 * pressed and which hint explains it.
 */
import { CircleCheck, CircleDashed } from 'lucide-react';
import type { ReactNode } from 'react';
import { type Place, placeKey } from '../../../common/project';
import { useTranslation } from '../../language';
import { Button, FieldGroup, Notice, Spinner } from '../../widgets';
import { ChoiceBar } from './ChoiceBar';
import { PlatformList } from './PlatformList';
import { PublishCover } from './PublishCover';
import { PublishResults } from './PublishResults';
import { publicationOf, usePublications } from './usePublications';

/**
 * Gives the order of the checklist, the last part of each translation key and the keys that checks
 * must have. A name added here needs a translation, and the compiler then asks the caller for its
 * value.
 */
const CHECKS = ['title', 'cover', 'content'] as const;

interface PublishPanelProps {
  place: Place;
  cover?: string;
  /** What an article needs before it can go out. */
  checks: Record<(typeof CHECKS)[number], boolean>;
  /** Saving comes first then. */
  isEditing: boolean;
  /** Called when another cover is stored. */
  onCover: () => Promise<void>;
  /**
   * May be called while the text is still being edited: isEditing makes the button plain, but does
   * not disable it. The caller has to deal with what is not saved yet.
   */
  onPublish: () => void;
  /** What can be done with the text. */
  children: ReactNode;
}

/** Beside the article: what is missing, its cover, where it goes, and how that ended. */
export function PublishPanel({
  place,
  cover,
  checks,
  isEditing,
  onCover,
  onPublish,
  children,
}: PublishPanelProps) {
  const { t } = useTranslation();
  const key = placeKey(place);
  // Selects the one publication of this place, so the panel follows its own entry and not that of
  // another project or episode.
  const publication = usePublications(({ publications }) => publicationOf(publications, key));
  const { change } = usePublications.getState();
  // An outcome with isListed set gets no notice here, while the publication is handed to
  // PublishResults in either case.
  const { isPublishing, targets, outcome } = publication;
  const isComplete = CHECKS.every((name) => checks[name]);
  // Leaves isPublishing out, since the hint below needs to know why the button is off. A missing
  // platform is named first: with no target and no cover the hint asks for a platform, and only
  // after one is chosen does it speak of the checks. After a success it is not shown.
  const canPublish = isComplete && targets.length > 0;

  return (
    <aside className="publish__panel">
      <div className="publish__fields">
        <FieldGroup label={t('pipeline.editContent')}>
          <div className="publish__row">{children}</div>
        </FieldGroup>
        <FieldGroup label={t('pipeline.validationChecklist')}>
          <ul className="publish__checks">
            {CHECKS.map((name) => (
              <li key={name} data-passed={checks[name] || undefined}>
                {checks[name] ? <CircleCheck size={16} /> : <CircleDashed size={16} />}
                {t(`pipeline.validation.${name}`)}
              </li>
            ))}
          </ul>
        </FieldGroup>
        <PublishCover place={place} cover={cover} onStored={onCover} />
        <PlatformList
          targets={targets}
          disabled={isPublishing}
          onChange={(next) => change(key, { targets: next })}
        />
        <FieldGroup label={`${t('pipeline.publishMode')}:`}>
          <ChoiceBar
            label={t('pipeline.publishMode')}
            value={publication.mode}
            disabled={isPublishing}
            onChange={(mode) => change(key, { mode })}
            options={[
              { value: 'draft', label: t('pipeline.modeDraft') },
              { value: 'direct', label: t('pipeline.modeDirect') },
            ]}
          />
        </FieldGroup>
      </div>
      <div className="publish__go">
        <Button
          tone={isEditing ? 'plain' : 'primary'}
          size="main"
          disabled={isPublishing || !canPublish}
          onClick={onPublish}
        >
          {isPublishing && <Spinner />}
          {t(isPublishing ? 'pipeline.publishing' : 'pipeline.publish')}
        </Button>
        {!canPublish && !isPublishing && outcome?.tone !== 'success' && (
          <small>{t(targets.length === 0 ? 'publishing.choosePlatform' : 'publishing.checksMissing')}</small>
        )}
        {outcome && !outcome.isListed && (
          <Notice tone={outcome.tone}>
            <span>
              <strong>{outcome.title}</strong> {outcome.text}
            </span>
          </Notice>
        )}
        <PublishResults place={place} publication={publication} />
      </div>
    </aside>
  );
}
