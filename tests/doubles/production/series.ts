/*
 * Plans a short drama in two roles. directSeries leads: it reads the project, hands the research
 * and later the writing to other agents, and has the adaptation confirmed in between where that is
 * needed. writeSeries does the writing: it reads the same project file, then writes the bible and
 * the cards in one go. Both find their place by the calls already in the Talk, so their checks
 * must stay in this order.
 */
import { isPlainObject } from '../../../common/json';
import type { ChatReply } from '../gateway';
import { delegate, projectOf } from './briefing';
import { readFiles, say, type Talk, use } from './Talk';

/** Plans a short drama as a whole: research, the user's word on the adaptation, then bible and cards. */
export function directSeries(talk: Talk): ChatReply {
  if (!talk.last('workspace_read_file')) return readFiles('project.json');
  const { shortDramaProfile: profile } = projectOf(talk);
  if (!talk.last('agent-researcher')) return delegate(talk, 'researcher');
  // The question is put only when the profile names source material and holds no decision yet; a
  // project without a profile goes straight on to the writer.
  const isAdapted = isPlainObject(profile) && profile.sourceMaterial && !profile.adaptationDecision;
  if (isAdapted && !talk.last('confirm_short_drama_adaptation')) return use('confirm_short_drama_adaptation');
  if (!talk.last('agent-viralWriter')) return delegate(talk, 'viralWriter');
  return say(
    talk.inWords(
      '全剧方案好了：剧情圣经、两位主角和码头的设定都在项目里。打开第一集，说“拍第一集”就可以开始。',
      'The series is planned: its bible, both leads and the harbour are in the project. Open the first episode and say “shoot episode one”.',
    ),
  );
}

/**
 * A fixed time, so that the same project gives the same files again.
 */
const UPDATED = { updatedAt: '2026-01-01T00:00:00.000Z' };
const missing = { anchorStatus: 'missing', voiceStatus: 'missing', ...UPDATED };

const CARDS = {
  'characters/char-lin-xia.json': {
    id: 'char-lin-xia',
    name: '林夏',
    role: 'lead',
    age: '27',
    identity: '从城里回来的灯塔看守人的女儿',
    gender: '女',
    fixedTraits: ['红色长柄伞', '齐肩黑发', '深蓝色风衣'],
    forbiddenChanges: ['伞的颜色', '发长'],
    ...missing,
  },
  'characters/char-shen-zhou.json': {
    id: 'char-shen-zhou',
    name: '沈舟',
    role: 'lead',
    age: '29',
    identity: '最后一班渡船的船员',
    gender: '男',
    fixedTraits: ['灰色毛线帽', '左手背一道旧伤', '口袋里的两张船票'],
    forbiddenChanges: ['帽子的颜色', '伤的位置'],
    ...missing,
  },
  'locations/loc-harbour.json': {
    id: 'loc-harbour',
    name: '码头',
    fixedTraits: ['灯塔在左侧', '右边是海', '一盏路灯'],
    timeVariants: [{ id: 'night', label: '夜', anchorStatus: 'missing' }],
    ...UPDATED,
  },
};

/** The writer's part: the bible, and a card for everybody and everything that comes back. */
export function writeSeries(talk: Talk): ChatReply {
  if (!talk.last('workspace_read_file')) return readFiles('project.json');
  const writes = talk.calls.filter(({ name }) => name === 'workspace_write_file');
  // One write without success is enough to end with a failure, and the first of them is the one
  // named. Nothing is tried a second time.
  const refused = writes.find(({ answer }) => answer.success !== true);
  if (refused) return say(`${refused.arguments.relativePath} 没有写成：${refused.answer.message}`);
  if (writes.length > 0) {
    return say(talk.inWords('剧情圣经、角色卡和场景卡已写好。', 'The bible and the cards are written.'));
  }

  const { topic, episodes, shortDramaProfile: profile } = projectOf(talk);
  // Without a list of episodes in the project, the bible gets an empty one.
  const known = (Array.isArray(episodes) ? episodes : []) as { id: string; episodeNumber: number }[];
  // Without a profile genrePlaybookId is undefined, and JSON.stringify then leaves the key out of
  // the file.
  const bible = {
    version: '1',
    logline: `${topic}：两个人在码头等一班不会来的船，直到海上亮起了灯。`,
    genrePlaybookId: isPlainObject(profile) ? profile.genrePlaybookId : undefined,
    genre: '都市情感',
    episodes: known.map(({ id, episodeNumber }) => ({
      id,
      episodeNumber,
      title: `第${episodeNumber}班船`,
      logline: '他们又等了一夜，知道的比昨天多一点。',
      cliffhangerIntent: '海上出现一盏不该在那里的灯。',
    })),
    unresolvedThreads: ['两张船票'],
    ...UPDATED,
  };
  // The keys are the paths to write to. All files go out as calls of a single answer, the Markdown
  // bible last, so the next round finds every write at once.
  const files = Object.entries({ 'series-bible.json': bible, ...CARDS });
  const write = (relativePath: string, content: string) => ({
    name: 'workspace_write_file',
    arguments: { relativePath, content },
  });
  const text = `# ${topic}\n\n${bible.logline}\n\n- 伏笔：两张船票，是谁给他的？\n`;
  return {
    toolCalls: [
      ...files.map(([path, card]) => write(path, JSON.stringify(card, null, 2))),
      write('series-bible.md', text),
    ],
  };
}
