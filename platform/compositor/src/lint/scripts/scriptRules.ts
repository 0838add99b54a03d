/*
 * Parses the inline scripts once and hands their nodes to the separate checks, then joins the
 * remarks. A script that cannot be parsed is passed over here, as scriptsParse reports syntax
 * errors.
 */
import { parse } from 'acorn';
import type { Remark } from '../Finding';
import type { LintedPage } from '../LintedPage';
import { leavesMediaAlone } from './leavesMediaAlone';
import { registersTimeline } from './registersTimeline';
import { allNodes, type ParsedScript } from './syntax';
import { usesFilmTime } from './usesFilmTime';

/** What scripts do, as far as it can be told without running them. */
export function scriptRules(page: LintedPage): Remark[] {
  const scripts = page.scripts.flatMap((script): ParsedScript[] => {
    try {
      const sourceType = script.isModule ? 'module' : 'script';
      return [{ script, nodes: allNodes(parse(script.code, { ecmaVersion: 'latest', sourceType })) }];
    } catch {
      return [];
    }
  });
  return [
    ...registersTimeline(page, scripts),
    ...scripts.flatMap(({ script, nodes }) => [
      ...leavesMediaAlone(nodes).map((remark) => moved(remark, script.start)),
      ...usesFilmTime(nodes).map((remark) => moved(remark, script.start)),
    ]),
  ];
}

/**
 * Expects a numeric place counted from the script's start; the timeline remark, placed at a tag,
 * is therefore kept out.
 */
function moved(remark: Remark, by: number): Remark {
  return { ...remark, at: (remark.at as number) + by };
}
