import { LIP_SYNC_MODEL } from '../../../common/settings';
import { type GatewayJob, isSound, type MediaMakers } from '../gateway';
import { paint, shoot, toMp3 } from './pictures';
import { makeSound, playMusic, speak } from './sounds';

export interface MediaOptions {
  /** For tests, which have no time to look and listen: pictures and films are small, and everybody speaks fast. */
  isHurried?: boolean;
}

/** Pictures, films and sounds of what is asked for. */
export function createMakers({ isHurried = false }: MediaOptions): MediaMakers {
  const frame = (width: unknown, height: unknown) =>
    [Number(width) || 1280, Number(height) || 720].map((side) =>
      Math.round(side * (isHurried ? 0.25 : 1)),
    ) as [number, number];
  return {
    picture: (size = '', prompt = '') => paint(prompt, ...frame(...(size.split('x') as [string, string]))),
    async speech({ input, voice, response_format: format }) {
      const pitch = 120 + (voice.charCodeAt(voice.length - 1) % 5) * 25;
      const sound = speak(input, pitch, isHurried ? 0.06 : 0.19);
      return format === 'mp3' ? toMp3(sound) : sound;
    },
    async result(job) {
      const { prompt, duration, width, height, images } = job.body;
      // Whoever speaks comes with a photo and a voice, not with words.
      const words = job.body.model === LIP_SYNC_MODEL ? '近景，白天，有人在说话' : String(prompt ?? '');
      const seconds = Number(duration) || 5;
      // One that comes along in the order can be looked at.
      const [, picture] = /^data:image\/\w+;base64,(.*)/s.exec(String([images].flat()[0])) ?? [];
      const first = picture ? Buffer.from(picture, 'base64') : undefined;
      if (!isSound(job)) return shoot(words, ...frame(width, height), seconds, first);
      return isMusic(job)
        ? playMusic(seconds, Number(/"bpm":\s*(\d+)/.exec(words)?.[1] ?? 72), keyOf(words))
        : makeSound(words, seconds);
    },
  };
}

/** Other words, another key: who changes the music hears it. */
const keyOf = (words: string) => [...words].reduce((sum, letter) => sum + letter.codePointAt(0)!, 0) % 12;

const isMusic = ({ body }: GatewayJob) => /ace-step/.test(String(body.model));
