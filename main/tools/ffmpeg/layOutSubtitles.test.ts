/*
 * Checks where invisible breaks go between words, and that a style's last value becomes -1.
 */
import { expect, test } from 'vitest';
import { layOutSubtitles } from './layOutSubtitles';

/**
 * Each "|" in an expected text stands for one invisible break.
 */
const spaced = (text: string) => text.replaceAll('|', '{\\fscx1} {\\fscx100}');

test.each([
  ['今天天气很好', '今天|天气|很好'],
  ['他说：“今天很好。”', '他|说：“今天|很好。”'],
  // Never in a tag, and never at the beginning of a line.
  ['{\\i1}今天{\\i0}天气\\N很好', '{\\i1}今天{\\i0}|天气\\N很好'],
  ['用 Tessaloom 做视频, ok', '用 Tessaloom 做|视频, ok'],
  ['Hello, world', 'Hello, world'],
])('%s can be broken between its words', (text, expected) => {
  // Lacks its last value, which is 1 going in and -1 coming out.
  const style = 'Style: Default,Arial,16,&Hffffff,0,10,10,10';
  const ass = layOutSubtitles(`${style},1\r\nDialogue: 0,0:00:00.00,0:00:02.00,Default,,0,0,0,,${text}`);
  expect(ass.split('\n')).toEqual([
    `${style},-1`,
    `Dialogue: 0,0:00:00.00,0:00:02.00,Default,,0,0,0,,${spaced(expected)}`,
  ]);
});
