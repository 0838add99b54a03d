/*
 * Lists the sources of a report, grouped by feed, and opens an article outside the app when its
 * title is clicked. The count in the heading is that of the articles, not of the feeds. It keeps
 * no state; all it shows is derived from `sources` on each render.
 */
import { groupBy } from '../../../../common/lists';
import type { InspirationReportSource } from '../../../../common/schedule';
import { useTranslation } from '../../../language';
import { openExternal } from '../../../stores';
import { FeedSign } from '../articles/FeedSign';

/** The articles that a report was written from. */
export function DailyReportSourcesPane({ sources }: { sources: InspirationReportSource[] }) {
  const { t } = useTranslation();
  return (
    <aside className="report__sources">
      <h3>
        {t('inspiration.dailyReports.sourcesSection')}
        <span className="tl-figures">
          {t('inspiration.dailyReports.sourcesCount', { count: sources.length })}
        </span>
      </h3>
      {sources.length === 0 && <p>{t('inspiration.dailyReports.noSources')}</p>}
      {groupSourcesByFeed(sources).map(([feedTitle, ofFeed]) => (
        <section key={feedTitle}>
          <h4>
            <FeedSign title={feedTitle} />
            {feedTitle}
          </h4>
          <ul>
            {ofFeed.map(({ title, url }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a feed may repeat its links
              <li key={`${url} ${at}`}>
                <button type="button" title={url} onClick={() => openExternal(url)}>
                  {title}
                </button>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </aside>
  );
}

/** Feeds in the order in which they come up, each with its articles. */
export function groupSourcesByFeed(
  sources: InspirationReportSource[],
): [feedTitle: string, sources: InspirationReportSource[]][] {
  // The title is the key, so feeds that share one fall into a single group, and each title can
  // serve as the React key of its section. Sources from A, B, A become A with two articles, then B
  // with one.
  return [...groupBy(sources, ({ feedTitle }) => feedTitle)];
}
