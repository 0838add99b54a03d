/*
 * Turns a Brief into the four Markdown documents of a plan: research, script, storyboard and asset
 * prompts. The data passes from one to the next through the text itself: writeScript sets its
 * beats in a table, writeStoryboard reads that table back, and writePrompts reads the storyboard's
 * shot list. The column headings are therefore a contract between the writers, and renaming one in
 * a single place breaks the next step. The wishes for changes stand under the title of every
 * document, on lines that begin with CHANGE.
 */
import { type Brief, CHANGE, replacementOf } from './Brief';
import { paceOf, shotsIn, showsSpeaker, tellStory } from './story';
import { isEnglish } from './Talk';
import { readTable, writeTable } from './tables';

// The four documents of a plan. Each is made from the one before it, so a change to one reaches all that follow.

const LENGTH = /\d+[\s-]*(?:秒|sec)/i;

const changesOf = ({ changes }: Brief) => changes.map((change) => CHANGE + change).join('\n');

/** The name of the film: what its script is headed with. */
export const titleOf = (text: string) => /^# (.+)$/m.exec(text)?.[1]?.trim() ?? '';

export function writeResearch(brief: Brief): string {
  const { subject } = brief;
  const sources = brief.found.map(({ title, url }) => `- [${title}](${url})`);
  return `# ${subject}

${changesOf(brief)}

## 核心结论
${subject}打动人的地方不在它有多特别，而在它每天都在。观众记住的是一个能认出自己的瞬间，不是一段介绍。

## 关键发现
- 开场第一秒就要看见${subject}，不从空镜和标题卡开始。
- 一天里的光线变化自己就会讲故事：雾、日出、雨、灯。
- 旁白越短越好，每个画面最多一句。

## 信息来源
${sources.length > 0 ? sources.join('\n') : '- 没有可用的联网结果，以上为创作判断。'}

## 建议/下一步
用一天的时间线串起全片，最后停在一盏亮着的灯上。
${brief.source && proposeAdaptation(brief.source)}`;
}

/**
 * Expects words parted by single spaces: the kind, one that is passed over, the number of episodes
 * and the playbook id. The fenced block it returns closes the research.
 */
function proposeAdaptation(source: string): string {
  const [sourceKind, , episodeCount, genrePlaybookId] = source.split(' ');
  const proposal = {
    episodeCount: Number(episodeCount),
    genrePlaybookId,
    cutSummary: '保留码头和两位主角，删去回忆支线。',
    conflicts: [],
    sourceKind,
    hasMaterialChanges: false,
  };
  return `\n\`\`\`adaptation-proposal\n${JSON.stringify(proposal, null, 2)}\n\`\`\`\n`;
}

export function writeScript(brief: Brief): string {
  const { subject } = brief;
  const beats = tellStory(subject, brief.isDrama, shotsIn(brief.wish));
  // Newest first, so that the last wish to name a length wins.
  const wishes = [...brief.changes].reverse();
  const length = wishes.find((wish) => LENGTH.test(wish));
  const [kept] = readTable(brief.before, '段落', '时长');
  // A length named in a change is spread over the beats: "20 秒" over 5 beats gives 4 seconds each.
  // Without one, an existing script keeps the pace of its first row, "4s" read as 4, so an
  // unrelated wish does not reset it. A new script goes by the user's own words.
  const pace = length || !kept ? paceOf(length ?? brief.wish, beats.length) : Number.parseInt(kept.时长!, 10);
  const rows = beats.map((beat, at) => ({
    段落: at + 1,
    时长: `${pace}s`,
    场景: beat.scene,
    画面: beat.picture,
    运镜: beat.camera,
    说话人: beat.speaker,
    台词: beat.line,
    声音: beat.sound,
  }));
  return brief.isDrama ? writeEpisode(brief, subject, rows) : writeFilm(brief, subject, rows);
}

type Rows = Record<string, string | number>[];

function writeFilm(brief: Brief, subject: string, rows: Rows): string {
  return `# ${subject}

${changesOf(brief)}

## 1. Content Brief
- Platform: 通用
- Primary Format: Explainer
- Core Message: ${subject}每天都在，回头就能看见。
- Tone: 安静、温暖、不说教
- Key CTA: 回头看一眼

## 2. Creative Directions
| Direction | Core Angle | Example Hook |
|---|---|---|
| 情绪价值型 | 一天的光线走过${subject} | 天还没亮。 |

## 3. Final Copy — 单套完整方案

#### Creative Concept
> 它不说话，可是一直都在。

#### Beat / 文学脚本
${writeTable(rows)}

#### Slogan
${subject}，一直都在。

## 4. Handoff Notes For Storyboard
- Must Keep: 五个时刻的先后、最后的灯
- Core Emotion: 安心
- Leave for Final Cut: 片名和片尾字由剪辑制作
`;
}

function writeEpisode(brief: Brief, subject: string, rows: Rows): string {
  const scenes = rows.map(
    (row) => `1-${row.段落}、${row.场景}\n△ ${row.画面}。\n${row.说话人}：${row.台词}\n`,
  );
  const dialogue = rows.map((row) => ({
    speakerId: row.说话人!,
    line: row.台词!,
    emotion: '克制',
    pause: '0.3s',
    charId: row.说话人 === '林夏' ? 'char-lin-xia' : 'char-shen-zhou',
  }));
  return `# ${subject}

${changesOf(brief)}

## 第1集 最后一班船

${scenes.join('\n')}
## 场次表
${writeTable(rows)}

## Dialogue Table
${writeTable(dialogue)}

## Continuity Notes
- 林夏的红伞、沈舟手里的两张船票从头到尾不变。

## Handoff
- characterRefs: char-lin-xia, char-shen-zhou
- cliffhangerIntent: 远处驶来的船，究竟是不是他们等的那一班。
`;
}

export function writeStoryboard(brief: Brief): string {
  const script = brief.read('script.md');
  // A storyboard that had A-roll keeps it when revised, even if the user's words now name no
  // speaker.
  const isSeenSpeaking = showsSpeaker(brief.wish) || /A-roll/.test(brief.before);
  let at = 0;
  const rows = readTable(script, '段落', '画面', '台词').map((row, index) => {
    // Times run on from shot to shot: rows of "3s" and "4s" become 0-3s and 3-7s. An empty,
    // unreadable or zero cell counts as 3 seconds. After the last row `at` holds the total length
    // that the overview gives.
    const seconds = Number.parseInt(row.时长 ?? '', 10) || 3;
    const time = `${at}-${at + seconds}s`;
    at += seconds;
    return {
      'Shot ID': `S${String(index + 1).padStart(2, '0')}`,
      Time: time,
      // What is told of in the middle is shown.
      'Shot Type': isSeenSpeaking && index !== 2 ? 'A-roll' : 'B-roll',
      Scene: row.场景!,
      'Visual Action': row.画面!,
      'Framing & Camera': row.运镜!,
      Speaker: row.说话人!,
      Dialogue: row.台词!,
      sfx: row.声音!,
    };
  });
  return `# ${titleOf(script)}

${changesOf(brief)}

## §1 Overview
- Primary Format: ${brief.isDrama ? 'Narrative Short' : 'Explainer'}
- 总时长：${at} 秒，共 ${rows.length} 个镜头，B-roll 都从一张首帧开始。

## §2 Visual System
- 光线带着时间走：每一镜的天色都和上一镜不同。
- 剪影和大块的颜色，画面里只留一个主角。
- 运镜很慢，让人有时间看。

## §3 Shot List
${writeTable(rows)}

## §4 Leave For Final Cut
- 字幕：每句台词一行，跟着声音出现。片尾出片名「${titleOf(script)}」。
- BGM：安静的钢琴，口播时压低。
`;
}

/**
 * The first match wins, so the order counts: the last pattern takes whatever text is left and must
 * stay at the end.
 */
const SOUNDS: [word: RegExp, prompt: string][] = [
  [/雨|rain/i, 'Steady rain on pavement, soft and even, no thunder.'],
  [/汽笛|horn/i, 'A distant ship horn, one long low blast over the sea.'],
  [/./, 'A gentle morning wind in the open, soft and slow.'],
];

export function writePrompts(brief: Brief): string {
  const storyboard = brief.read('storyboard.md');
  // Lines of wishes are left out because they hold the wanted words themselves; with them in,
  // isDone would take a replacement for done by its own wording.
  const plan = storyboard.split('\n').filter((line) => !line.startsWith(CHANGE));
  // A line that was replaced to the letter changes no picture.
  const isDone = (wish: string) => {
    const { to } = replacementOf(wish) ?? {};
    return to !== undefined && !LENGTH.test(wish) && plan.some((line) => line.includes(to));
  };
  // What is not yet done is added to the look of every shot, so both the picture and the video
  // prompt carry it.
  const wishes = brief.changes.filter((wish) => !isDone(wish)).map((wish) => `。${wish}`);
  const [width, height] = brief.size.split('x');
  const entries = readTable(storyboard, 'Shot ID', 'Visual Action').map((shot) => {
    const id = shot['Shot ID']!;
    // A still has no movement: from "远景，缓慢推近" its prompt takes only 远景, while the video prompt
    // adds the whole cell.
    const [framing] = shot['Framing & Camera']!.split(/[，,]/);
    const sight = shot['Visual Action']!;
    const scene = isEnglish(sight)
      ? `${framing}, ${sight}; silhouettes, large areas of colour, soft light`
      : `${framing}，${sight}；剪影风格，大块的颜色，柔和的光`;
    const look = scene + wishes.join('');
    const label = `Shot ${id.slice(1)}`;
    const sound = SOUNDS.find(([word]) => word.test(shot.sfx!))?.[1];
    const picture = `#### Shot ${id} — aiImage
- shotId: ${id}
- label: ${label} Image
- prompt: "${look}"
- size: ${brief.size}
- role: firstFrame

#### Shot ${id} — aiVideo
- shotId: ${id}
- label: ${label} Video
- prompt: "${look} | ${shot['Framing & Camera']}"
- width: ${width}
- height: ${height}
`;
    // A-roll shots get neither a picture nor a video entry, and a dash for the sound leaves out
    // the sfx entry, so a shot may come to an empty string.
    return `${shot['Shot Type'] === 'A-roll' ? '' : picture}${
      shot.sfx === '—'
        ? ''
        : `
#### Shot ${id} — aiSfx
- shotId: ${id}
- label: ${label} SFX
- intent: ${shot.sfx}
- prompt: "TrackType: SFX. ${sound}"
- duration: 2
`
    }`;
  });
  return `# ${titleOf(storyboard)}

${changesOf(brief)}

${entries.join('\n')}`;
}
