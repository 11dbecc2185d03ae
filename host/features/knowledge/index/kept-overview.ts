// What the panel lists stays on disk, so that a start reads the articles again only if something has changed.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { KnowledgeArticleRef, KnowledgeSearchHealth } from "../../../../shared/knowledge/articles.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";

const KeptOverview = z.object({
  /** Of the files that it was made from. */
  state: z.string(),
  articles: z.array(z.custom<KnowledgeArticleRef>(isRecord)),
  searchHealth: z.custom<KnowledgeSearchHealth>(isRecord),
});

export type VaultOverview = Omit<z.infer<typeof KeptOverview>, "state">;

export class OverviewFile {
  readonly #path: string;
  #kept: z.infer<typeof KeptOverview> | null = null;

  constructor(vaultDir: string) {
    this.#path = join(vaultDir, ".index", "overview.json");
  }

  /** The overview of the vault in this state; `make` is called only for one that isn't known. */
  async read(state: string, make: () => Promise<VaultOverview>): Promise<VaultOverview> {
    this.#kept ??= await this.#load();
    if (this.#kept?.state === state) return this.#kept;
    const overview = { state, ...(await make()) };
    this.#kept = overview;
    await writeFileAtomic(this.#path, JSON.stringify(overview)).catch((error: unknown) => {
      console.warn(`[doz-ariz] the list of articles can't be kept: ${errorMessage(error)}`);
    });
    return overview;
  }

  async #load() {
    try {
      return KeptOverview.parse(JSON.parse(await readFile(this.#path, "utf8")));
    } catch {
      // It is missing or damaged, and made anew.
      return null;
    }
  }
}
