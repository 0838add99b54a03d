/*
 * Plays a looping example text with one timer at a time, each tick setting the next. With reduced
 * motion the whole text stands still instead.
 */
import { useEffect, useState } from 'react';
import { usePrefersReducedMotion } from './pageConditions';
import './TypewriterPlaceholder.css';

const STEP_MS = 50;
const PAUSE_MS = 1200;

interface TypewriterPlaceholderProps {
  text: string;
  active: boolean;
}

/** Types and deletes an example over and over while an empty field waits for its text; lies over that field. */
export function TypewriterPlaceholder({ text, active }: TypewriterPlaceholderProps) {
  const [shown, setShown] = useState('');
  const prefersStill = usePrefersReducedMotion();
  useEffect(() => {
    if (!active || !text) return;
    if (prefersStill) return setShown(text);
    // Spreading splits by code point, so an emoji made of a surrogate pair is not cut in half.
    const letters = [...text];
    let count = 0;
    let step = 1;
    let timer = setTimeout(tick, STEP_MS);
    function tick() {
      count += step;
      setShown(letters.slice(0, count).join(''));
      // For "ab" the count runs 1, 2, 1, 0, 1, with the long pause at 2 and at 0.
      const turns = count === 0 || count === letters.length;
      if (turns) step = -step;
      timer = setTimeout(tick, turns ? PAUSE_MS : STEP_MS);
    }
    return () => {
      clearTimeout(timer);
      setShown('');
    };
  }, [text, active, prefersStill]);

  if (!active) return null;
  return (
    <span className="tl-typewriter" aria-hidden>
      {shown}
    </span>
  );
}
