/*
 * Shows the trimmed words under their label, and renders nothing when they are empty or only
 * blanks.
 */
import { FormLabel } from '../fields';
import './speech.css';

/** What a finished recording says. */
export function SpokenWords({ label, words }: { label: string; words: string }) {
  return (
    words.trim() && (
      <section>
        <FormLabel>{label}</FormLabel>
        <p className="speech-panel__words">{words.trim()}</p>
      </section>
    )
  );
}
