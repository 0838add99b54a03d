import { create } from 'zustand';
import { messageOf } from '../../../common/errors';
import { isPlainObject } from '../../../common/json';
import { t, uiLanguage } from '../../language';
import { showNotification } from '../../stores';
import { callBrowserTool, ToolCallFailed, ToolUnanswered } from './callBrowserTool';
import type { PackedArticle } from './packArticle';

export interface PublishPlatform {
  id: string;
  name: string;
  loggedIn: boolean;
}

export interface PublishTargetResult {
  target: string;
  success: boolean;
  /** The platform has not confirmed it, and may have the article. */
  uncertain?: boolean;
  error?: string;
  /** Where the saved draft can be seen. */
  draftUrl?: string;
}

export type PublishMode = 'draft' | 'direct';

/** How the last publishing ended, for the page and for a desktop notice. */
export interface Outcome {
  tone: 'success' | 'warning' | 'danger';
  title: string;
  text: string;
  /** The page says the same for each platform. */
  isListed?: boolean;
}

/** What the user has chosen for one article, and what became of it. */
export interface Publication {
  /** Ids of platforms, in the order in which they were chosen. */
  targets: readonly string[];
  mode: PublishMode;
  isPublishing: boolean;
  results: readonly PublishTargetResult[];
  outcome?: Outcome;
  /** While the text is edited: the title as typed. */
  title?: string;
}

const NEW: Publication = { targets: [], mode: 'draft', isPublishing: false, results: [] };

interface Publications {
  platforms: readonly PublishPlatform[];
  isCheckingSignIn: boolean;
  /** By the place of the article. Publishing goes on, and is not begun twice, when the user looks at other pages. */
  publications: Readonly<Record<string, Publication>>;
  checkSignIn(): Promise<void>;
  change(place: string, change: Partial<Publication>): void;
  /** `pack` fails with the reason why the article cannot go out. */
  publish(place: string, pack: () => Promise<PackedArticle>): Promise<void>;
}

export const usePublications = create<Publications>()((set, get) => ({
  platforms: [],
  isCheckingSignIn: false,
  publications: {},

  async checkSignIn() {
    if (get().isCheckingSignIn) return;
    set({ isCheckingSignIn: true });
    try {
      set({ platforms: readPlatforms(await callBrowserTool('check_auth', {})) });
    } catch (error) {
      console.warn('[PublishPreview] Failed to load platform auth status:', error);
      // Who cannot be asked may still be right.
      if (!(error instanceof ToolCallFailed)) set({ platforms: [] });
    }
    set({ isCheckingSignIn: false });
  },

  change(place, change) {
    set(({ publications }) => ({
      publications: { ...publications, [place]: { ...publicationOf(publications, place), ...change } },
    }));
  },

  async publish(place, pack) {
    const { change } = get();
    const { targets, mode, isPublishing, results: earlier } = publicationOf(get().publications, place);
    if (isPublishing || targets.length === 0) return;
    // Still to be looked into, whatever becomes of the others.
    const open = earlier.filter(({ target, uncertain }) => uncertain && !targets.includes(target));
    change(place, { isPublishing: true, results: open, outcome: undefined });
    let results: PublishTargetResult[] = [];
    let outcome: Outcome;
    let left = targets;
    try {
      const article = await pack();
      results = readResults(await callBrowserTool('publish_article', { targets, mode, article }));
      outcome = { ...outcomeOf(results, get().platforms), isListed: results.length > 0 };
      // Another press must not bring the article to a platform that has it.
      const settled = results.filter((result) => !canTryAgain(result)).map(({ target }) => target);
      left = targets.filter((target) => !settled.includes(target));
    } catch (error) {
      console.error('[PublishPreview] Error publishing:', error);
      const text = messageOf(error, t('publishing.requestError'));
      const isUnknown = error instanceof ToolUnanswered;
      outcome = isUnknown
        ? { tone: 'warning', title: t('publishing.uncertain'), text }
        : { tone: 'danger', title: t('publishing.failed'), text };
      if (isUnknown) left = [];
    }
    change(place, { isPublishing: false, results: [...open, ...results], outcome, targets: left });
    showNotification(outcome.title, outcome.text);
  },
}));

export function publicationOf(publications: Publications['publications'], place: string): Publication {
  return publications[place] ?? NEW;
}

/** The platform surely has nothing of the article. */
export function canTryAgain({ success, uncertain, draftUrl }: PublishTargetResult): boolean {
  return !success && !uncertain && !draftUrl;
}

export function nameOfPlatform(platforms: readonly PublishPlatform[], target: string): string {
  return platforms.find(({ id }) => id === target)?.name ?? target;
}

/** Those on which the user is signed in come first. */
function readPlatforms(answer: unknown): PublishPlatform[] {
  return listIn(answer, 'platforms')
    .map(({ id, name, isAuthenticated }) => ({
      id: String(id),
      name: String(name ?? id),
      loggedIn: !!isAuthenticated,
    }))
    .sort((a, b) => Number(b.loggedIn) - Number(a.loggedIn));
}

function readResults(answer: unknown): PublishTargetResult[] {
  return listIn(answer, 'results').map(({ target, success, uncertain, error, draftUrl }) => ({
    target: String(target),
    success: success === true,
    ...(uncertain === true && { uncertain }),
    ...(typeof error === 'string' && { error }),
    ...(typeof draftUrl === 'string' && { draftUrl }),
  }));
}

function listIn(answer: unknown, name: string): Record<string, unknown>[] {
  const list = isPlainObject(answer) ? answer[name] : undefined;
  return Array.isArray(list) ? list.filter(isPlainObject) : [];
}

export function outcomeOf(
  results: readonly PublishTargetResult[],
  platforms: readonly PublishPlatform[],
): Outcome {
  const nameOf = ({ target }: PublishTargetResult) => nameOfPlatform(platforms, target);
  const uncertain = results.filter((result) => result.uncertain);
  const refused = results.filter((result) => !result.success && !result.uncertain);
  const [done, failed] = [results.length - refused.length - uncertain.length, refused.length];
  const names = new Intl.ListFormat(uiLanguage()).format(uncertain.map(nameOf));
  const lookFirst = names ? [`${names}: ${t('publishing.uncertainText')}`] : [];
  if (done === 0) {
    const reasons = refused.map((result) => [nameOf(result), result.error].filter(Boolean).join(': '));
    const text = [...reasons, ...lookFirst].join('；') || t('publishing.allFailed');
    return names
      ? { tone: 'warning', title: t('publishing.uncertain'), text }
      : { tone: 'danger', title: t('publishing.failed'), text };
  }
  const count = t(failed > 0 ? 'publishing.partlyText' : 'publishing.succeededText', { done, failed });
  const text = [count, ...lookFirst].join('；');
  return done < results.length
    ? { tone: 'warning', title: t('publishing.partly'), text }
    : { tone: 'success', title: t('publishing.succeeded'), text };
}
