import cronstrue from 'cronstrue';
import 'cronstrue/locales/zh_CN';

/** A schedule in words, with times by the 24-hour clock; as it is written where it makes no sense. */
export function describeCron(expression: string, language: string): string {
  const trimmed = expression.trim();
  if (!trimmed) return '';
  try {
    const locale = language.startsWith('zh') ? 'zh_CN' : 'en';
    return cronstrue.toString(trimmed, { locale, use24HourTimeFormat: true });
  } catch {
    return trimmed;
  }
}
