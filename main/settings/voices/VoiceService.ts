/*
 * Fetches the hosted voices for the signed-in account and maps each row to the program's own
 * shape; voicesOrDefault puts the built-in voices in place of an empty or absent list.
 */
import type { TtsVoice } from '../../../common/settings';
import { supabaseAuthService } from '../../account';
import { builtInVoices } from '../defaultSettings';
import { readHostedCatalog } from '../readHostedCatalog';

interface VoiceRow {
  voice_id: string;
  name: string;
  preview_url: string | null;
  category: string | null;
  enabled: boolean | null;
}

/** The hosted list of voices. */
export class VoiceService {
  /** Empty when signed out, null when the backend does not answer; the reason is logged. */
  async fetchVoices(): Promise<TtsVoice[] | null> {
    const { loggedIn } = await supabaseAuthService.getCurrentSession();
    // The two answers differ in effect: on null offerVoices leaves the stored list as it is, while
    // on an empty list it stores the built-in voices instead.
    if (!loggedIn) return supabaseAuthService.isOutOfReach ? null : [];
    const columns = 'voice_id, name, preview_url, category, sort_order, enabled';
    const rows = await readHostedCatalog<VoiceRow>('Voice', 'voices', columns);
    return rows?.map(toVoice) ?? null;
  }
}

function toVoice(row: VoiceRow): TtsVoice {
  // A null column leaves its key out altogether, since spreading false adds nothing.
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
