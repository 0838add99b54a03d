/*
 * Serves one fixed list of skills in two shapes: as rows of a catalog and as ZIP archives built in
 * memory on request. The id ties them together, since the `zip_url` of a row ends in the id that
 * `skillPackage` looks up. Unknown ids give undefined.
 */
import { strToU8, zipSync } from 'fflate';

/** What the market of skills offers: id, icon, colour, name, purpose, author, version, category, skills of a bundle. */
const OFFERED: [string, string, string, string, string, string, string, string, string[]?][] = [
  [
    'drama-pace',
    '🎬',
    '#f97316',
    '短剧节奏师',
    '按三秒钩子、反转与付费点检查每一集，直接给出可改的台词。',
    '南风工作室',
    '2.1.0',
    '编剧',
  ],
  [
    'camera-moves',
    '🎞️',
    '#8b5cf6',
    '经典运镜手册',
    '从推拉摇移到希区柯克变焦：每种运镜何时用、提示词怎么写。',
    'Kenji Mori',
    '1.4.2',
    '分镜',
    ['push-in', 'orbit'],
  ],
  [
    'ad-law',
    '🧾',
    '#ef4444',
    '广告法用词检查',
    '找出“最”“第一”等违规用词，并给出替换说法。',
    '果壳厨房',
    '1.0.6',
    '发布',
  ],
  [
    'food-shots',
    '🍜',
    '#f59e0b',
    '美食广告十二镜',
    '蒸汽、拉丝、下锅声：十二个让人饿的镜头。',
    '果壳厨房',
    '1.2.0',
    '分镜',
  ],
  ['book-openings', '📚', '', '读书号开头三十种', '从一句书里的话、一个反问或一件小事讲起。', '', '', '编剧'],
];

/**
 * `look` must be empty or end with a line break, because the closing dashes follow it directly.
 */
const manifest = (name: string, purpose = '', look = '') =>
  strToU8(`---\nname: ${name}\ndescription: ${purpose}\n${look}---\n\n# ${name}\n`);

export function skillTable(base: string): Record<string, unknown>[] {
  // Days count down from 20, so the first row is the newest and the fifth has day 16. The date
  // keeps its two-digit day for up to eleven rows.
  return OFFERED.map(([id, icon, color, name, description, author, version, category, skills], at) => ({
    skill_id: id,
    name,
    icon,
    description,
    color,
    version,
    author,
    category,
    published: true,
    updated_at: `2026-01-${20 - at}T00:00:00Z`,
    zip_url: `${base}/${id}.zip`,
    package_type: skills ? 'bundle' : 'single',
    child_skill_count: skills?.length ?? 0,
  }));
}

/** The archive of a skill, or of those that everybody begins with. */
export function skillPackage(id: string): Uint8Array | undefined {
  // This id has no row in the list, so it is answered before the lookup.
  if (id === 'default-skills')
    return zipSync({ 'hook/SKILL.md': manifest('Hook'), 'pace/SKILL.md': manifest('Pace') });
  const skill = OFFERED.find(([offered]) => offered === id);
  if (!skill) return undefined;
  const [, icon, color, name, purpose, , , , skills] = skill;
  const look = `icon: ${icon}\ncolor: ${color}\n`;
  if (!skills) return zipSync({ [`${id}/SKILL.md`]: manifest(name, purpose, look) });
  const inner = skills.map((child) => [`${id}/${child}/SKILL.md`, manifest(child, '', look)]);
  // A bundle carries icon and colour in its children, not in `BUNDLE.md`. `camera-moves` holds
  // `camera-moves/BUNDLE.md` and a `SKILL.md` in each of `camera-moves/push-in` and
  // `camera-moves/orbit`.
  return zipSync({ [`${id}/BUNDLE.md`]: manifest(name, purpose), ...Object.fromEntries(inner) });
}
