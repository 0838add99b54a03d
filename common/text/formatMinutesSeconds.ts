/** "1:05"; with `padded` "01:05". A time that is not known yet counts as 0. */
export function formatMinutesSeconds(seconds: number, padded = false): string {
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.floor(seconds) : 0;
  const minutes = String(Math.floor(whole / 60)).padStart(padded ? 2 : 1, '0');
  return `${minutes}:${String(whole % 60).padStart(2, '0')}`;
}
