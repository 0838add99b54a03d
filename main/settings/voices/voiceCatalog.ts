import { type AppSettings, readOwnVoices, type TtsVoice } from '../../../common/settings';
import { knownGatewaySource } from '../credentials';
import { getSettings } from '../settingsFile';
import { voiceService, voicesOrDefault } from './VoiceService';

/** Those of the account, else of the program. */
let listed: TtsVoice[] = [];
/** Those that the user has entered for his own gateway. */
let own: TtsVoice[] = [];

/** An account may come or go at any time: each use looks whose gateway it is. */
const hasOwnVoices = () => own.length > 0 && knownGatewaySource() === 'local';
const offered = () => (hasOwnVoices() ? own : listed);

/** The section on voices for the agents' instructions; empty until the first refresh. */
export function getVoiceCatalogPromptSuffix(): string {
  return buildVoiceCatalogPrompt(offered());
}

/** The voice ids that agents may write; an empty list allows any. */
export function getAllowedVoiceIds(): string[] {
  return voiceIdsOf(offered());
}

/**
 * Those that a stored canvas may name. It may be older than the voices that the user has entered, and each order puts one
 * of these in the place of another: any will do.
 */
export function getStoredVoiceIds(): string[] {
  return hasOwnVoices() ? [] : getAllowedVoiceIds();
}

/** Where the samples of the voices lie: nodes take them for their reference. */
export function getVoiceSampleAddresses(): string[] {
  return listed.flatMap(({ previewUrl }) => previewUrl ?? []);
}

/** Takes over the given voices, or those that the settings, the hosted list or the program offer, in this order. */
export async function refreshVoiceCatalogContext(voices?: TtsVoice[]): Promise<void> {
  listed = voices ?? (await loadVoicesForContext());
}

/** Takes up the voices that the settings name for the user's own gateway. */
export function takeOwnVoices({ newApi }: Pick<AppSettings, 'newApi'>): void {
  own = readOwnVoices(newApi).map((id) => ({ id, name: id }));
}

export function voiceIdsOf(voices: TtsVoice[]): string[] {
  return voices.map(({ id }) => id);
}

async function loadVoicesForContext(): Promise<TtsVoice[]> {
  const settings = await getSettings();
  takeOwnVoices(settings);
  const { ttsVoices } = settings.newApi;
  if (Array.isArray(ttsVoices) && ttsVoices.length > 0) return ttsVoices;
  // An agent may be at work before the hosted list is there.
  if (listed.length === 0) listed = voicesOrDefault(null);
  return voicesOrDefault(await voiceService.fetchVoices());
}

export function appendPromptSuffix(base: string, suffix: string): string {
  return suffix ? `${base}\n\n${suffix}` : base;
}

/** Models write these from habit. */
const COMMON_VOICES = ['alloy', 'nova', 'shimmer', 'echo', 'default'];

export function buildVoiceCatalogPrompt(voices: TtsVoice[]): string {
  if (voices.length === 0) return '';
  const rows = voices.map((voice) => {
    const category = voice.category?.trim() || '—';
    return `| ${voice.id} | ${voice.name} | ${category} | ${voiceSelectionHint(voice)} |`;
  });
  const banned = COMMON_VOICES.filter((id) => !voiceIdsOf(voices).includes(id)).map((id) => `"${id}"`);
  return [
    '## TTS 音色目录（aiAudio.data.voice）',
    '',
    '每个 `aiAudio` 节点的 `data.voice` 必须填写下表中的 voice_id，逐字复制，不得改写。',
    '',
    `- 禁止使用${banned.length > 0 ? ` ${banned.join('、')} 以及` : ''}任何不在表中的 id。`,
    '- 按分镜的 `dialogue`、脚本或用户的话，判断每位说话人的性别、年龄、气质与情绪，再选择音色。表中没有合适性别的音色时，选最接近的，并在总结里点名这位说话人。',
    '- 单一旁白的项目，主链上的 `aiAudio` 节点默认共用同一个 voice_id；多角色时可以为不同角色选择不同音色。',
    '- 口播类项目的主旁白优先选择分类为"旁白"的音色。',
    '',
    '| voice_id | 名称 | 分类 | 选型提示 |',
    '| --- | --- | --- | --- |',
    ...rows,
  ].join('\n');
}

const USES: Record<string, string> = {
  旁白: '旁白类，适合主口播/解说',
  对话: '对话类，适合多角色台词',
};

/** Names that tell the sex. */
const SEXES: [hint: string, names: RegExp][] = [
  ['女声', /女|姐|妹|妈|奶奶|阿姨|姑娘|萝莉|\b(female|woman|girl|lady|mother|grandma)\b/i],
  ['男声', /男|哥|弟|爸|爷|叔|伯|少年|先生|小伙|\b(male|man|boy|gentleman|father|grandpa)\b/i],
];

function voiceSelectionHint({ name, category }: TtsVoice): string {
  const sexes = SEXES.filter(([, names]) => names.test(name));
  // A choir has both.
  const sex = sexes.length === 1 ? sexes[0]?.[0] : undefined;
  const use = USES[category?.trim() ?? ''] ?? (sex ? '按名称气质匹配角色' : '按脚本角色气质匹配');
  return [sex, use].filter(Boolean).join('，');
}
