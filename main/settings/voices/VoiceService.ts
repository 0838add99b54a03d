import type { TtsVoice } from '../../../common/settings';
import { supabaseAuthService } from '../../account';
import { builtInVoices } from '../defaultSettings';

interface VoiceRow {
  voice_id: string;
  name: string;
  preview_url: string | null;
  category: string | null;
  enabled: boolean | null;
}

/** The hosted list of voices. */
export class VoiceService {
  /** Null when signed out or when the backend does not answer; the reason is logged. */
  async fetchVoices(): Promise<TtsVoice[] | null> {
    try {
      if (!(await supabaseAuthService.getCurrentSession()).loggedIn) {
        console.warn('[VoiceService] not logged in, cannot fetch voices');
        return null;
      }
      const { data, error } = await supabaseAuthService.getClient().read<VoiceRow>('voices', {
        select: 'voice_id, name, preview_url, category, sort_order, enabled',
        order: ['sort_order'],
      });
      if (error) {
        console.warn('[VoiceService] fetchVoices failed:', error.message);
        return null;
      }
      return (data ?? []).filter(({ enabled }) => enabled !== false).map(toVoice);
    } catch (error) {
      console.warn('[VoiceService] fetchVoices threw:', error);
      return null;
    }
  }
}

function toVoice(row: VoiceRow): TtsVoice {
  return {
    id: row.voice_id,
    name: row.name,
    ...(row.preview_url !== null && { previewUrl: row.preview_url }),
    ...(row.category !== null && { category: row.category }),
  };
}

export const voiceService = new VoiceService();

export function voicesOrDefault(voices: TtsVoice[] | null | undefined): TtsVoice[] {
  return voices?.length ? voices : builtInVoices();
}
