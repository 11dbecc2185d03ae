// The media site's side of the account: favourites, saved under the revision they were read with, and shared task lists.
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { VidoraAnswer, VidoraHistory, VidoraJobs, VidoraPageRequest } from "../../../../shared/media/vidora.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { defineTexts } from "../../../texts/texts.ts";

const t = defineTexts({
  conflict: {
    "zh-CN": "收藏已在其他设备更新，已重新载入，请重新选择。",
    "en-US": "Your favorites were changed on another device and have been reloaded. Please choose again.",
  },
});

type VidoraApi = Pick<
  CorvantaApi,
  "getVidoraAccountFavorites" | "setVidoraAccountFavorites" | "getVidoraSharedMediaHistory" | "getVidoraSharedMediaJobs"
>;

/** "vidora" lists the jobs of the site's own pages, "desktop" the summaries that all desktop clients have reported. */
export type SharedTaskSource = "vidora" | "desktop";
export type SharedTaskPage = Extract<VidoraHistory | VidoraJobs, { ok: true }>;

/** Every failure rejects with an error whose message is the code. */
export interface PromptCorvantaAccountSync {
  loadFavorites(): Promise<string[]>;
  /** Resolves to the list that the account holds afterwards: another one if it was changed elsewhere. */
  saveFavorites(slugs: readonly string[]): Promise<string[]>;
  history(page: VidoraPageRequest, source?: SharedTaskSource): Promise<SharedTaskPage>;
  /** Forgets the account, so that the next answer may be another one's. */
  reset(): void;
}

export interface AccountSyncOptions {
  /** False while there is no account to ask for. */
  isAvailable(): boolean;
  notify(text: string): void;
}

export function createPromptCorvantaAccountSync(
  api: VidoraApi,
  { isAvailable, notify }: AccountSyncOptions,
): PromptCorvantaAccountSync {
  let generation = 0;
  /** The identity of the first answer: those of another account are refused. */
  let account: { id: string; siteId: string } | undefined;
  let revision: number | undefined;
  let oneByOne = createSerialQueue();

  function checkCurrent(own: number): void {
    if (own !== generation || !isAvailable()) throw new Error("account_changed");
  }

  function accept<Answer extends VidoraAnswer<object>>(own: number, answer: Answer): Extract<Answer, { ok: true }> {
    checkCurrent(own);
    if (!answer.ok) throw new Error(answer.code);
    const { accountId: id, siteId } = answer;
    if (account && (account.id !== id || account.siteId !== siteId)) {
      revision = undefined;
      throw new Error("identity_mismatch");
    }
    account = { id, siteId };
    return answer as Extract<Answer, { ok: true }>;
  }

  /** Favourites are read and written in the order of the calls, so that each save has the revision before it. */
  function queued<Result>(work: (own: number) => Promise<Result>): Promise<Result> {
    const own = generation;
    return oneByOne(async () => {
      checkCurrent(own);
      return work(own);
    });
  }

  async function readFavorites(own: number): Promise<string[]> {
    revision = undefined;
    const favorites = accept(own, await api.getVidoraAccountFavorites());
    revision = favorites.revision;
    return [...favorites.slugs];
  }

  return {
    loadFavorites: () => queued(readFavorites),

    saveFavorites(given) {
      const slugs = [...given];
      return queued(async (own) => {
        if (revision === undefined) throw new Error("favorites_not_loaded");
        const answer = await api.setVidoraAccountFavorites({ slugs, expectedRevision: revision });
        checkCurrent(own);
        if (!answer.ok && answer.code === "conflict") {
          const reloaded = await readFavorites(own);
          notify(t("conflict"));
          return reloaded;
        }
        const stored = accept(own, answer);
        revision = stored.revision;
        return [...stored.slugs];
      });
    },

    async history(page, source = "desktop") {
      const own = generation;
      checkCurrent(own);
      return source === "vidora"
        ? accept(own, await api.getVidoraSharedMediaJobs(page))
        : accept(own, await api.getVidoraSharedMediaHistory(page));
    },

    reset() {
      generation++;
      account = undefined;
      revision = undefined;
      oneByOne = createSerialQueue();
    },
  };
}
