/**
 * Wraps console.error and console.warn so that each call first reaches the original function and
 * then, if its level is listed, a callback that gets the arguments joined into one text.
 */
type ConsoleLevel = 'error' | 'warn';

interface CapturedMessage {
  message: string;
  level: 'error' | 'warning';
  process: string;
}

interface CaptureOptions {
  process: string;
  levels?: readonly ConsoleLevel[];
  onCapture: (captured: CapturedMessage) => void;
}

/** Reports what the page writes to its console, which goes on to receive everything. */
export function installConsoleCapture({ process, levels = ['error'], onCapture }: CaptureOptions) {
  let kept: Pick<Console, ConsoleLevel> | undefined;

  function wrap(level: ConsoleLevel, original: (...data: unknown[]) => void) {
    return (...data: unknown[]) => {
      original.apply(console, data);
      if (!levels.includes(level)) return;
      onCapture({
        message: data.map(toText).join(' '),
        level: level === 'warn' ? 'warning' : 'error',
        process,
      });
    };
  }

  return {
    install() {
      // A second install would take the wrappers for the originals: messages would be reported
      // twice, and uninstall would put a wrapper back.
      if (kept) return;
      kept = { error: console.error, warn: console.warn };
      console.error = wrap('error', kept.error);
      console.warn = wrap('warn', kept.warn);
    },
    uninstall() {
      if (kept) Object.assign(console, kept);
      kept = undefined;
    },
    isInstalled: () => kept !== undefined,
  };
}

function toText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return value.stack ?? value.message;
  try {
    // For undefined or a function there is no JSON text, so String steps in; a cycle throws and
    // goes to the catch.
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
