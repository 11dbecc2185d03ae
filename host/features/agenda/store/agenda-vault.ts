import { AsyncLocalStorage } from "node:async_hooks";
import type { KnowledgeBase } from "../../knowledge/knowledge-base.ts";
import { parseNote } from "../../knowledge/vault/read-article.ts";
import { readTextIfPresent } from "../../knowledge/vault/vault-files.ts";
import { hashText } from "../digests.ts";
import { AGENDA_FOLDER } from "../items/item-id.ts";

/** A longer change is committed in parts, since preparing one huge commit would hold the host. */
const MOST_FILES_A_COMMIT = 1000;

/** Where the agenda keeps one kind of its bookkeeping: an article for each key, whose body is one line of JSON. */
export interface RecordShelf {
  folder: string;
  /** The key of the front matter that holds the digest of the record's key. */
  digestKey?: "mutation_id_hash" | "record_id_hash" | "item_id_hash";
}

interface OpenChange {
  message: string;
  articleIds: Set<string>;
  /** Work that the change started may outlive it, and is then no part of it. */
  isOver: boolean;
}

export const recordArticleId = ({ folder }: RecordShelf, key: string) => `${AGENDA_FOLDER}/${folder}/${hashText(key)}`;

/** The agenda's way into the vault. Each file is on disk when its write returns; the files of one change share a commit. */
export class AgendaVault {
  readonly #knowledgeBase: () => KnowledgeBase;
  readonly #changes = new AsyncLocalStorage<OpenChange>();

  constructor(knowledgeBase: () => KnowledgeBase) {
    this.#knowledgeBase = knowledgeBase;
  }

  get knowledgeBase(): KnowledgeBase {
    return this.#knowledgeBase();
  }

  /** The change that the running code is part of. */
  get openChange(): Readonly<OpenChange> | undefined {
    const change = this.#changes.getStore();
    return change?.isOver ? undefined : change;
  }

  /** Commits what the work wrote, also when it fails. Inside another change it joins that one, and has no commit to tell. */
  async change<Result>(
    message: string,
    work: () => Promise<Result>,
  ): Promise<{ result: Result; commitSha: string | null }> {
    const outer = this.openChange;
    if (outer) {
      if (outer.articleIds.size >= MOST_FILES_A_COMMIT) await this.#commit(outer);
      return { result: await work(), commitSha: null };
    }
    const change: OpenChange = { message, articleIds: new Set(), isOver: false };
    const [outcome] = await Promise.allSettled([this.#changes.run(change, work)]);
    change.isOver = true;
    const commitSha = await this.#commit(change);
    if (outcome.status === "rejected") throw outcome.reason;
    return { result: outcome.value, commitSha };
  }

  /** Returns the commit, unless the write is part of a larger change. */
  async write(articleId: string, content: string, options?: { backUp: boolean }): Promise<string | null> {
    const change = this.openChange;
    await this.knowledgeBase.writeUncommitted(articleId, content, options);
    change?.articleIds.add(articleId);
    return change ? null : this.#commit({ articleIds: new Set([articleId]), message: `write ${articleId}` });
  }

  /** Takes files that are written already into the open change. */
  include(articleIds: readonly string[]): void {
    for (const articleId of articleIds) this.openChange?.articleIds.add(articleId);
  }

  /** For a file that an interrupted attempt may have written without committing it. */
  async ensureCommitted(articleId: string): Promise<void> {
    await this.change(`write ${articleId}`, async () => this.include([articleId]));
  }

  /** Null when there is none. A body that isn't JSON fails with the given error, or without one counts as none. */
  async readRecord(shelf: RecordShelf, key: string, corrupt?: () => Error): Promise<unknown> {
    const text = await readTextIfPresent(this.knowledgeBase.pathForArticle(recordArticleId(shelf, key)));
    try {
      return text === null ? null : JSON.parse(parseNote(text).body);
    } catch {
      if (corrupt) throw corrupt();
      return null;
    }
  }

  async writeRecord(shelf: RecordShelf, key: string, record: object): Promise<void> {
    const digest = shelf.digestKey ? `${shelf.digestKey}: "${hashText(key)}"\n` : "";
    const frontMatter = `---\nkind: agenda_internal\nstatus: active\n${digest}---\n`;
    await this.write(recordArticleId(shelf, key), `${frontMatter}${JSON.stringify(record)}\n`);
  }

  async #commit({ articleIds, message }: Pick<OpenChange, "articleIds" | "message">): Promise<string | null> {
    if (articleIds.size === 0) return null;
    const written = [...articleIds];
    articleIds.clear();
    return this.knowledgeBase.commitArticles(written, message);
  }
}
