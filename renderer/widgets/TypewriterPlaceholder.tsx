import { useEffect, useState } from 'react';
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
  useEffect(() => {
    if (!active || !text) return;
    const letters = [...text];
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      setShown(text);
      return;
    }
    let count = 0;
    let step = 1;
    let timer = setTimeout(tick, STEP_MS);
    function tick() {
      count += step;
      setShown(letters.slice(0, count).join(''));
      const turns = count === 0 || count === letters.length;
      if (turns) step = -step;
      timer = setTimeout(tick, turns ? PAUSE_MS : STEP_MS);
    }
    return () => {
      clearTimeout(timer);
      setShown('');
    };
  }, [text, active]);

  if (!active) return null;
  return (
    <span className="tl-typewriter" aria-hidden>
      {shown}
    </span>
  );
}
