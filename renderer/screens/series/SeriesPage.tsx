import type { ReactNode } from 'react';
import '../../editors/documents/EditorPage.css';
import './SeriesPage.css';

interface SeriesPageProps {
  title: string;
  /** Beside the title. */
  facts?: readonly string[];
  /** At the right of the head. */
  actions: ReactNode;
  children: ReactNode;
}

/** A page of a series within the frame of its project. Under its head everything scrolls. */
export function SeriesPage({ title, facts = [], actions, children }: SeriesPageProps) {
  return (
    <section className="editor-page series-page">
      <header className="editor-page__head series-page__head">
        <h2>{title}</h2>
        <p className="series-page__facts">
          {facts.map((fact) => (
            <span key={fact}>{fact}</span>
          ))}
        </p>
        {actions}
      </header>
      <div className="series-page__body">{children}</div>
    </section>
  );
}
