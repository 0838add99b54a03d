/*
 * Shows the findings of a continuity review, starts a new review and leads from each finding to
 * the page where it can be mended. The findings, the running flag and the last error come from the
 * series store, so a press on the review button only starts the run and the panel redraws from the
 * store. The verdict counts the whole list, while the filters below it narrow only the rows.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { type ProjectRecord, placeAtWork } from '../../../../common/project';
import type { ContinuityIssue } from '../../../../common/series';
import { openJsonDocument } from '../../../frame';
import { useTranslation } from '../../../language';
import {
  explainRefusal,
  openCanvas,
  openEpisode,
  projectRoutes,
  useSeries,
  useSeriesStore,
} from '../../../stores';
import { Badge, Button, joinClassNames, RowsInSight, Tabs, useToastStore } from '../../../widgets';
import './continuity.css';

/**
 * In the order of the tabs. Each value is also the end of a translation key, so a new one needs
 * its own `continuityCategory` text. A finding of a category not listed here would show under
 * 'all' alone.
 */
const CATEGORIES = ['all', 'character', 'location', 'plot', 'prompt', 'dialogue'] as const;
const FINDINGS_FILE = 'continuity-issues.json';
const ROW_HEIGHT = 36;

/** What contradicts itself or is missing in a short drama, and the way to where it is mended. */
export function ContinuityPanel({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, number>) => t(`shortDrama.overview.${key}`, values);
  const navigate = useNavigate();
  const { continuityIssues: issues, reviewingContinuity, reviewError } = useSeries(project.id);

  async function openFile(): Promise<void> {
    const file = { projectId: project.id, relativePath: FINDINGS_FILE, displayName: FINDINGS_FILE };
    // A falsy answer means that the document was not opened; then the user gets a toast instead of
    // a silent press.
    if (await openJsonDocument({ ...file, navigate })) return;
    useToastStore.getState().addToast({ message: t('fileEditor.missing') });
  }

  // No list at all shows neither verdict nor rows. An empty list still shows the verdict, with a
  // count of 0 and the release ready, but no filters.
  return (
    <section>
      <header className="series-continuity__head">
        {issues && <Verdict issues={issues} />}
        <span className="series-continuity__actions">
          <Button tone="quiet" onClick={() => void openFile()}>
            {text('openContinuityFile')}
          </Button>
          <Button
            disabled={reviewingContinuity}
            onClick={() => void useSeriesStore.getState().runContinuityReview(project.id)}
          >
            {text(reviewingContinuity ? 'reviewingContinuity' : 'runContinuityReview')}
          </Button>
        </span>
      </header>
      {reviewError && (
        <p className="series-continuity__failure" role="alert">
          {explainRefusal(reviewError)}
        </p>
      )}
      {issues && issues.length > 0 && <Findings project={project} issues={issues} />}
    </section>
  );
}

/** Counts all findings, whichever are shown. */
function Verdict({ issues }: { issues: readonly ContinuityIssue[] }) {
  const { t } = useTranslation();
  const text = (key: string, values?: Record<string, number>) => t(`shortDrama.overview.${key}`, values);
  const errors = issues.filter(({ severity }) => severity === 'error').length;
  // Whatever is not an error counts as a warning, so the two badges add up to the title: of 5
  // findings with 2 errors, 3 are warnings. Errors alone block the release.
  const warnings = issues.length - errors;
  return (
    <>
      <h3>{text('continuityIssuesTitle', { count: issues.length })}</h3>
      <Badge tone={errors > 0 ? 'danger' : undefined}>{text('errorCount', { count: errors })}</Badge>
      <Badge tone={warnings > 0 ? 'warning' : undefined}>{text('warningCount', { count: warnings })}</Badge>
      <span className={joinClassNames('series-continuity__verdict', errors > 0 ? 'is-blocked' : 'is-ok')}>
        {text(errors > 0 ? 'releaseBlocked' : 'releaseReady')}
      </span>
    </>
  );
}

function Findings({ project, issues }: { project: ProjectRecord; issues: readonly ContinuityIssue[] }) {
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.overview.${key}`);
  const navigate = useNavigate();
  const [category, setCategory] = useState<(typeof CATEGORIES)[number]>('all');
  const [areOnlyErrorsShown, setOnlyErrorsShown] = useState(false);
  // Filtering keeps the same objects, so `indexOf` below still finds each one's place in the full
  // list. A row therefore keeps its key when the filter changes.
  const shown = issues.filter(
    (issue) =>
      (category === 'all' || issue.category === category) &&
      (!areOnlyErrorsShown || issue.severity === 'error'),
  );

  // The order of the branches matters: a character finding goes to the cast even when it names an
  // episode, and a location finding goes to the places likewise. A 'prompt' finding with an
  // episode opens that episode, without one it leads to the cast. A 'plot' finding without an
  // episode ends at the canvas where the project is at work.
  function jumpToFix({ category, episodeId, castId }: ContinuityIssue): void {
    // Without an episode, words and prompts are those of a character: its voice, its traits.
    const isOfCast = category === 'character' || (!episodeId && ['dialogue', 'prompt'].includes(category));
    // Travels as router state; `useWantedMember` reads `castId` from it as its first value. It may
    // be undefined, and then nobody is singled out.
    const led = { state: { castId } };
    if (isOfCast) void navigate(projectRoutes.characters(project.id), led);
    else if (category === 'location') void navigate(projectRoutes.locations(project.id), led);
    else if (episodeId) void openEpisode(project.id, episodeId, navigate);
    else openCanvas(placeAtWork(project), navigate);
  }

  return (
    <>
      <div className="series-continuity__filters">
        <Tabs
          label={t('shortDrama.overview.continuityIssuesTitle', { count: issues.length })}
          value={category}
          tabs={CATEGORIES.map((value) => ({ value, label: text(`continuityCategory.${value}`) }))}
          onChange={(chosen) => {
            // The two filters replace each other: a chosen tab lifts the errors-only view, and the
            // errors button goes back to 'all'. So errors are shown from all categories at once,
            // not from the last chosen one.
            setCategory(chosen);
            setOnlyErrorsShown(false);
          }}
        />
        <Button
          tone="quiet"
          aria-pressed={areOnlyErrorsShown}
          onClick={() => {
            setOnlyErrorsShown((on) => !on);
            setCategory('all');
          }}
        >
          {text('showOnlyErrors')}
        </Button>
      </div>
      {shown.length > 0 && (
        <div className="series-continuity__list tl-card">
          <RowsInSight rows={shown} keyOf={(issue) => String(issues.indexOf(issue))} height={ROW_HEIGHT}>
            {(issue) => <Finding issue={issue} onJump={() => jumpToFix(issue)} />}
          </RowsInSight>
        </div>
      )}
    </>
  );
}

/**
 * Draws one row and leaves the way to the mending place to `onJump`. The severity goes unchanged
 * into the class name, so the stylesheet has to match the stored value, not the upper-case text on
 * screen.
 */
function Finding({ issue, onJump }: { issue: ContinuityIssue; onJump: () => void }) {
  const { t } = useTranslation();
  const { severity, category, episodeId, message, suggestedFix } = issue;
  return (
    <div className="series-finding">
      <span className={`series-finding__severity series-finding__severity--${severity}`}>
        {severity.toUpperCase()}
      </span>
      <p>
        <small>
          [{category}] {episodeId && `${episodeId} · `}
        </small>
        {message}
        {suggestedFix && <small> · {suggestedFix}</small>}
      </p>
      <Button tone="quiet" onClick={onJump}>
        {t('shortDrama.overview.jumpToFix')}
      </Button>
    </div>
  );
}
