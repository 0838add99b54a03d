/*
 * Answers with finished texts in a single step: an article or its outline, the fields of a song, a
 * text for a canvas node and a digest of feeds. None of them calls a tool or keeps any state; each
 * picks what it needs out of the request by pattern and sets it into fixed wording.
 */
import { type ChatReply, messageText } from '../gateway';
import { subjectOf } from './story';
import { isEnglish, say, type Talk } from './Talk';

/** A step of the workflow "article": what is said becomes the file. */
export function writeArticleStep(talk: Talk): ChatReply {
  const subject = talk.field('项目主题');
  // Two choices are made here: the language follows the user's own words, while 列出要点 in the
  // request asks for the outline instead of the full article.
  if (isEnglish(talk.field('用户的原话')))
    return say(writeEnglishArticle(subject, /列出要点/.test(talk.wish)));
  if (/列出要点/.test(talk.wish)) {
    return say(`# ${subject}：要点

- 从一个所有人都见过的瞬间写起。
- 它每天在做的事，比它的历史更值得说。
- 结尾留给读者自己的那一个。
`);
  }
  return say(`# ${subject}

天还没亮的时候，${subject}已经在那里了。

我们很少专门去看它。赶路的人从旁边经过，下雨的时候有人在它下面站一会儿，雨停了就走。可是如果有一天它不见了，整条路都会显得不对。

## 它每天做的事

它不说话，也不解释自己。它只是在该在的地方：早上接住第一道光，晚上亮起一盏灯。

## 你也有一个

想一想，你每天经过、从来没有认真看过的是什么？明天路过的时候，停下来，看一眼。
`);
}

const writeEnglishArticle = (subject: string, isNotes: boolean) =>
  isNotes
    ? `# ${subject}: notes

- Begin with a moment that everybody has seen.
- What it does each day is worth more than its history.
- Leave the end to the reader.
`
    : `# ${subject}

Before it is day, it is there already.

We seldom look at it. People in a hurry walk by; when it rains, someone stands under it for a while, and leaves with the rain. But if it were gone one day, the whole road would look wrong.

## What it does each day

It does not speak or explain itself. It stands where it should: it takes the first light in the morning, and puts a lamp on in the evening.

## You have one too

What do you pass each day without ever having looked at it? Tomorrow, stop and look.
`;

/** The fields of a song. */
export function fillSong(talk: Talk): ChatReply {
  const wish = /User request: (.+)/.exec(talk.wish)?.[1] ?? '';
  // Takes the first number followed by a unit of seconds: "45s" gives 45, while "3 songs" does not
  // match because the s must end the word. Without a match, or without a user request, the song
  // lasts 30 seconds.
  const duration = Number(/(\d+)\s*(?:秒|s\b|sec)/i.exec(wish)?.[1] ?? 30);
  return {
    json: {
      duration,
      bpm: 72,
      timesignature: '4',
      language: 'instrumental',
      caption: `A quiet instrumental around "${wish}": 72 BPM, felt piano and soft strings, close and warm, with long tails and much room between the notes. Calm, a little hopeful, never in the way of a voice.`,
      lyrics: '[Intro]\n\n[Verse - soft piano]\n\n[Build]\n\n[Outro - fade out]',
      tags: ['piano', 'ambient', 'calm'],
    },
  };
}

/** A text for a node of the canvas. */
export function writeText(request: { messages: { content: unknown }[] }): ChatReply {
  // Only the last message counts. If it names no subject, its first 20 characters stand in for
  // one.
  const asked = messageText(request.messages.at(-1)?.content);
  return say(
    `关于${subjectOf(asked, asked.slice(0, 20))}：先看见它，再说它。每天都在的东西，最容易被忘记，也最经得起看。`,
  );
}

/** A report of the articles that are listed, each on four lines. */
export function writeDigest(talk: Talk): ChatReply {
  // An entry needs a numbered line with the feed in brackets and the title, then a line that is
  // skipped, then an indented 链接 line. Entries of another shape are left out and not counted.
  const articles = [...talk.wish.matchAll(/^\d+\. \[(.*?)\] (.+)\n.*\n\s+链接: (.*)$/gm)].map(
    ([, feed, title, url]) => ({ feed, title, link: `[${title}](${url})` }),
  );
  // A Set keeps the order of first appearance, so the four feeds shown below are the first four in
  // the list. The top three articles can appear again under their feeds.
  const feeds = [...new Set(articles.map(({ feed }) => feed))];
  return say(`今天的 ${articles.length} 篇来自 ${feeds.length} 个订阅源。

## 值得细读

${articles
  .slice(0, 3)
  .map(({ feed, link }, index) => `${index + 1}. **${link}**：${feed}这一篇可以直接拿去用。`)
  .join('\n')}
${feeds
  .slice(0, 4)
  .map((feed) => {
    const own = articles.filter((article) => article.feed === feed).slice(0, 3);
    return `\n## ${feed}\n\n${own.map(({ title }) => `- ${title}`).join('\n')}\n`;
  })
  .join('')}`);
}
