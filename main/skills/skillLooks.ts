/*
 * Gives a skill its icon, colour and loading text by id, from a fixed table; buildSkillDocMeta
 * falls back on these where a manifest leaves icon or colour out.
 */
import { resolveSkillId, type SkillDoc } from '../../common/skills';

type SkillLook = Pick<SkillDoc, 'icon' | 'color' | 'loadingText'>;

/** How built-in skills look that say nothing of it themselves. */
const LOOKS: Record<string, SkillLook> = {
  'ffmpeg-skill': { icon: '🎞️', color: '#14b8a6', loadingText: '正在处理音视频...' },
  'browser-control-skill': { icon: '🌐', color: '#0ea5e9', loadingText: '正在浏览器中采集数据...' },
  'deep-writing-skill': { icon: '🔪', color: '#ef4444', loadingText: '正在深度写作...' },
  'prompt-master-skill': { icon: '🎨', color: '#8b5cf6', loadingText: '正在生成提示词...' },
  'react-flow-skill': { icon: '🔗', color: '#0ea5e9', loadingText: '正在生成 React Flow 节点...' },
  'video-editing': { icon: '🎬', color: '#8b5cf6', loadingText: '正在处理视频剪辑...' },
  zeravurarus: { icon: '🎬', color: '#8b5cf6', loadingText: '正在加载 ZeravUrarus 创作指引...' },
  'skill-creator-skill': { icon: '🔧', color: '#64748b', loadingText: '正在处理技能...' },
  'local-asr-skill': { icon: '🎙️', color: '#0d9488', loadingText: '正在转写音频...' },
};

export function skillLookOf(id: string): SkillLook | undefined {
  // A listed id stands for itself; any other goes through resolveSkillId, which is how "ffmpeg"
  // gets the look of "ffmpeg-skill".
  const known = Object.hasOwn(LOOKS, id) ? id : resolveSkillId(id);
  // Checking own keys keeps an id such as "constructor" from finding what objects inherit.
  return Object.hasOwn(LOOKS, known) ? LOOKS[known] : undefined;
}
