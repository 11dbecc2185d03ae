import { existsSync, type FSWatcher, readFileSync, type Stats, watch } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaQuarantinedFile } from "../../../../shared/agenda/snapshot.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { createSignal } from "../../../../shared/signal.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { articleIdOfPath } from "../../knowledge/vault/article-id.ts";
import { isSameFile, statIfPresent, walkMarkdownFiles } from "../../knowledge/vault/vault-files.ts";
import { ITEM_FOLDERS } from "../items/item-id.ts";
import { type AgendaDocument, InvalidItemFile, parseAgendaMarkdownDocument } from "../items/read-item.ts";

/** Reading such a file takes less than handing it to the thread pool. */
const SMALL_FILE_BYTES = 64 * 1024;
/** An editor saves in several steps. */
const SETTLE_MS = 150;

export interface AgendaListing {
  /** Tasks before visits, each by id. */
  readonly items: readonly AgendaItem[];
  readonly quarantined: readonly AgendaQuarantinedFile[];
}

interface ItemFile {
  stats: Stats;
  content: AgendaDocument | InvalidItemFile;
}

/** The item files as they are on disk. Only those that have changed are read again. */
export class ItemIndex {
  /** Someone else has written, added or removed an item file. */
  readonly changedOutside = createSignal();
  readonly #vaultDir: string;
  readonly #folders: string[];
  readonly #inTurn = createSerialQueue();
  readonly #files = new Map<string, ItemFile>();
  /** Until their writes are done, these are what they were. */
  readonly #beingWritten = new Set<string>();
  readonly #watchers = new Map<string, FSWatcher>();
  #listing: AgendaListing | null = null;
  #isLive = false;
  #isDisposed = false;
  #settling?: NodeJS.Timeout;

  constructor(vaultDir: string) {
    this.#vaultDir = vaultDir;
    this.#folders = Object.values(ITEM_FOLDERS).map((folder) => join(vaultDir, folder));
  }

  list(): Promise<AgendaListing> {
    return this.#inTurn(async () => {
      this.#watchFolders();
      const paths = (await Promise.all(this.#folders.map((folder) => walkMarkdownFiles(folder)))).flat();
      await mapInSlices(paths, (path) => this.#look(path));
      if (paths.length !== this.#files.size) await mapInSlices([...this.#files.keys()], (path) => this.#look(path));
      this.#isLive = true;
      this.#listing ??= this.#buildListing();
      return this.#listing;
    });
  }

  /** Looks among the items as they were last listed or written, without going to the disk. */
  findKnown(isWanted: (item: AgendaItem) => boolean): AgendaItem | null {
    for (const { content } of this.#files.values())
      if ("item" in content && isWanted(content.item)) return content.item;
    return null;
  }

  /** Throws for a file that the reader refuses. */
  read(id: string): Promise<AgendaDocument | null> {
    return this.#inTurn(async () => {
      for (const path of this.#folders.map((folder) => join(folder, `${id}.md`))) {
        await this.#look(path);
        const content = this.#files.get(path)?.content;
        if (content instanceof Error) throw content;
        if (content) return content;
      }
      return null;
    });
  }

  /** Runs the store's own write of a file, which is not reported as a change from outside, beside those of others. */
  async whileWriting(path: string, write: () => Promise<unknown>): Promise<void> {
    this.#beingWritten.add(path);
    try {
      await write();
    } finally {
      await this.#inTurn(async () => {
        this.#beingWritten.delete(path);
        await this.#load(path, statIfPresent(path));
      });
    }
  }

  dispose(): void {
    this.#isDisposed = true;
    clearTimeout(this.#settling);
    for (const watcher of this.#watchers.values()) watcher.close();
  }

  #look(path: string): Promise<void> | undefined {
    if (this.#beingWritten.has(path)) return;
    const known = this.#files.get(path)?.stats;
    const stats = statIfPresent(path);
    if (known && stats ? isSameFile(known, stats) : known === stats) return;
    if (this.#isLive && !this.#isDisposed) {
      clearTimeout(this.#settling);
      this.#settling = setTimeout(this.changedOutside.emit, SETTLE_MS).unref();
    }
    return this.#load(path, stats);
  }

  /** The stats are taken before the text, so that a change in between is seen the next time. */
  async #load(path: string, stats: Stats | undefined): Promise<void> {
    if (stats?.isFile()) this.#files.set(path, { stats, content: await readItemFile(path, stats) });
    else this.#files.delete(path);
    this.#listing = null;
  }

  #buildListing(): AgendaListing {
    const items = new Map<string, AgendaItem>();
    const quarantined: AgendaQuarantinedFile[] = [];
    for (const path of [...this.#files.keys()].sort()) {
      const { content } = this.#files.get(path)!;
      if ("item" in content && !items.has(content.item.id)) items.set(content.item.id, content.item);
      else
        quarantined.push({
          path: `${articleIdOfPath(this.#vaultDir, path)}.md`,
          problem: "item" in content ? "duplicate" : content.problem,
        });
    }
    return { items: [...items.values()], quarantined };
  }

  /** Watching only makes a change show sooner: every listing looks at the disk, so its failures are ignored. */
  #watchFolders(): void {
    for (const folder of this.#folders) {
      if (this.#isDisposed || this.#watchers.has(folder) || !existsSync(folder)) continue;
      try {
        const watcher = watch(folder, { persistent: false }, (_kind, name) => {
          if (name?.endsWith(".md")) this.#inTurn(async () => this.#look(join(folder, name))).catch(() => {});
        });
        this.#watchers.set(
          folder,
          watcher.on("error", () => this.#watchers.delete(folder)),
        );
      } catch {
        // The next listing tries again.
      }
    }
  }
}

async function readItemFile(path: string, { size }: Stats): Promise<ItemFile["content"]> {
  try {
    return parseAgendaMarkdownDocument(
      path,
      size < SMALL_FILE_BYTES ? readFileSync(path, "utf8") : await readFile(path, "utf8"),
    );
  } catch (error) {
    return error instanceof InvalidItemFile ? error : new InvalidItemFile("unreadable");
  }
}
