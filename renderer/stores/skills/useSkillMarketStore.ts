import { create } from 'zustand';
import { messageOf } from '../../../common/errors';
import type { MarketplaceSkill, SkillDoc, SkillUpdateInfo, ToolCapability } from '../../../common/skills';
import { hasHostedService } from '../../hasHostedService';
import { t } from '../../language';
import { loadSkillCatalog } from '../chat/skillCatalog';
import { useChatSessionStore } from '../chat/useChatSessionStore';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';

type DefaultPack =
  | { state: 'idle' | 'downloading' }
  | { state: 'installed'; count: number }
  | { state: 'failed'; reason: string };

interface Facts {
  /** What is published, the latest change first; null until it was read once. */
  market: MarketplaceSkill[] | null;
  marketLoading: boolean;
  marketError: string | null;
  /** What is here; null until it was read once. */
  here: { builtin: SkillDoc[]; user: SkillDoc[]; tools: readonly ToolCapability[] } | null;
  hereLoading: boolean;
  hereError: string | null;
  updates: SkillUpdateInfo[];
  /** Published skills that are not installed. */
  newAvailable: number;
  /** Ids of the market's skills that are on their way. */
  installing: ReadonlySet<string>;
  /** By skill: why it could not be installed. */
  installFailures: Record<string, string>;
  /** By skill: why it could not be removed. */
  uninstallFailures: Record<string, string>;
  defaultPack: DefaultPack;
}

interface Verbs {
  /** Reads everything anew; what is known stays until then. */
  open(): void;
  /** With the check for updates. */
  loadMarket(): Promise<void>;
  loadHere(): Promise<void>;
  /** Installs a skill or brings it up to date. A second call for one that is on its way does nothing. */
  install(skill: MarketplaceSkill): Promise<void>;
  uninstall(skillId: string): Promise<void>;
  downloadDefaults(): Promise<void>;
}

/** The market of skills, and what the agents have of it. It outlives its page: an installation goes on without it. */
export const useSkillMarketStore = create<Facts & Verbs>()((set, get) => {
  function tell(kind: 'installFailures' | 'uninstallFailures', skillId: string, reason?: string): void {
    const { [skillId]: _, ...others } = get()[kind];
    set({ [kind]: reason === undefined ? others : { ...others, [skillId]: reason } });
  }

  const setInstalling = (skillId: string, isInstalling: boolean) =>
    set(({ installing }) => {
      const next = new Set(installing);
      if (isInstalling) next.add(skillId);
      else next.delete(skillId);
      return { installing: next };
    });

  async function checkUpdates(): Promise<void> {
    // Without the registry the market itself says so.
    const answer = await appBridge.skills.checkUpdate().catch(() => undefined);
    if (answer?.success) set(answer.data);
  }

  /** After a change of the user's skills. The chats offer them as well. */
  async function readAnew(readMarket = checkUpdates): Promise<void> {
    void loadSkillCatalog({ fresh: true });
    await Promise.all([get().loadHere(), readMarket()]);
  }

  return {
    market: null,
    marketLoading: false,
    marketError: null,
    here: null,
    hereLoading: false,
    hereError: null,
    updates: [],
    newAvailable: 0,
    installing: new Set(),
    installFailures: {},
    uninstallFailures: {},
    defaultPack: { state: 'idle' },

    open() {
      set({
        installFailures: {},
        uninstallFailures: {},
        ...(get().defaultPack.state !== 'downloading' && { defaultPack: { state: 'idle' } }),
      });
      void get().loadHere();
      void get().loadMarket();
    },
    async loadMarket() {
      if (!hasHostedService()) return;
      const market = loadInto<Facts, { skills: MarketplaceSkill[] }>(
        set,
        { loading: 'marketLoading', error: 'marketError' },
        appBridge.skills.marketplace(),
        t('marketplace.loadError'),
        ({ skills }) => ({ market: skills }),
      );
      await Promise.all([market, checkUpdates()]);
    },
    loadHere: () =>
      loadInto(
        set,
        { loading: 'hereLoading', error: 'hereError' },
        appBridge.capabilities.list(),
        t('marketplace.loadError'),
        ({ skillDocs, tools }) => ({ here: { ...skillDocs, tools } }),
      ),
    async install({ id, version, zip_url: zipUrl, package_type: packageType }) {
      if (get().installing.has(id)) return;
      setInstalling(id, true);
      tell('installFailures', id);
      try {
        if (!zipUrl) throw new Error(t('marketplace.noZipUrl'));
        const wanted = { skillId: id, version: version || '0.0.0', zipUrl, packageType };
        dataOf(await appBridge.skills.install(wanted), t('marketplace.installFailed'));
        await readAnew(get().loadMarket);
      } catch (error) {
        console.error('Install error:', error);
        tell('installFailures', id, messageOf(error, t('marketplace.installFailed')));
      } finally {
        setInstalling(id, false);
      }
    },
    async uninstall(skillId) {
      tell('uninstallFailures', skillId);
      try {
        dataOf(await appBridge.skills.uninstall({ skillId }), t('common.error'));
        const { activeSkills, setActiveSkills } = useChatSessionStore.getState();
        setActiveSkills(activeSkills.filter(({ id }) => id !== skillId));
      } catch (error) {
        console.error('Uninstall error:', error);
        tell('uninstallFailures', skillId, messageOf(error, t('common.error')));
      }
      await readAnew();
    },
    async downloadDefaults() {
      if (get().defaultPack.state === 'downloading') return;
      set({ defaultPack: { state: 'downloading' } });
      try {
        const answer = await appBridge.skills.downloadDefaults();
        const { installed: count } = dataOf(answer, t('marketplace.defaultsInstallFailed'));
        set({ defaultPack: { state: 'installed', count } });
        await readAnew();
      } catch (error) {
        const reason = messageOf(error, t('marketplace.defaultsInstallFailed'));
        set({ defaultPack: { state: 'failed', reason } });
      }
    },
  };
});
