import { describeLeft, type LeftMedium } from '../../../common/canvas';
import { useTranslation } from '../../language';

/** What a film lacks and no press makes: a line for each reason, with the way on. */
export function useLeftMedia(left: readonly LeftMedium[] = [], mostNames?: number): string[] {
  const { t, language } = useTranslation();
  return describeLeft(left, { translate: t, language }, mostNames);
}
