/*
 * Catches errors thrown while the components below it render, and draws a plain card with the
 * message and a reload button in their place. Errors in event handlers and in asynchronous code do
 * not reach it, as React does not pass those to boundaries.
 */
import { Component, type ReactNode } from 'react';
import { Button } from '../widgets';
import './ErrorBoundary.css';

interface State {
  hasError: boolean;
  error?: unknown;
}

/** Whatever fails while drawing ends here: the window offers to load anew instead of going blank. */
export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { hasError: false };

  static getDerivedStateFromError(error: unknown): State {
    return { hasError: true, error };
  }

  override render(): ReactNode {
    // Nothing here sets `hasError` back, so reloading is the way out.
    if (!this.state.hasError) return this.props.children;
    // Fixed texts: the lookup itself may be what failed.
    return (
      <div className="error-boundary" role="alert">
        <div className="error-boundary__card">
          <span className="error-boundary__icon">!</span>
          <h1>Tessaloom</h1>
          <p>Something went wrong while rendering the application. Please try reloading.</p>
          <pre className="error-boundary__details">{describe(this.state.error)}</pre>
          <Button tone="primary" onClick={() => location.reload()}>
            Reload
          </Button>
        </div>
      </div>
    );
  }
}

/**
 * Anything can be thrown, even `null` or a string. Without a non-empty text in `message`, the
 * fixed sentence is used.
 */
function describe(error: unknown): string {
  const message = (error as { message?: unknown } | undefined)?.message;
  return typeof message === 'string' && message ? message : 'An unexpected error occurred';
}
