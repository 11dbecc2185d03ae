import type {
  AgendaConflictResolution,
  AgendaSyncConflict,
  AgendaTaskVersion,
} from "../../../../shared/agenda/conflicts.ts";
import { hashText, shortDigest } from "../digests.ts";
import { idempotencyConflict, stateCorrupt } from "../refusals.ts";
import type { AgendaVault, RecordShelf } from "../store/agenda-vault.ts";

/** Ties an item to a conflict: as its open one, or as the deletion after which the task is to be created anew. */
interface ConflictMarker {
  itemId: string;
  conflictId: string;
  active: boolean;
}

interface Categories {
  /** By the hash of the version. */
  Bases: AgendaTaskVersion;
  /** By conflict id. A resolution closes its conflict for good. */
  Conflicts: AgendaSyncConflict;
  RemoteDeletions: AgendaSyncConflict;
  ConflictResolutions: {
    conflictId: string;
    itemId: string;
    kind: AgendaConflictResolution["kind"];
    resolvedAt: string;
  };
  /** By item id. */
  RecreateIntents: ConflictMarker;
  ActiveConflicts: ConflictMarker;
  /** By the id of a create: the version that was handed out for it last, and whether earlier attempts sent another. */
  ListedCreates: { version: AgendaTaskVersion; hasVaried: boolean };
}

const shelfOf = (category: keyof Categories): RecordShelf => ({
  folder: `Sync/${category}`,
  digestKey: "record_id_hash",
});

const recordNames: Partial<Record<keyof Categories, string>> = {
  Bases: "base",
  Conflicts: "state",
  RemoteDeletions: "state",
};

/** What the sync keeps in the vault beside the items. */
export class SyncRecords {
  readonly #vault: AgendaVault;

  constructor(vault: AgendaVault) {
    this.#vault = vault;
  }

  async read<Category extends keyof Categories>(category: Category, key: string): Promise<Categories[Category] | null> {
    const corrupt = () => stateCorrupt(`agenda-${recordNames[category] ?? "marker"}-${shortDigest(key)}`);
    return (await this.#vault.readRecord(shelfOf(category), key, corrupt)) as Categories[Category] | null;
  }

  write<Category extends keyof Categories>(
    category: Category,
    key: string,
    record: Categories[Category],
  ): Promise<void> {
    return this.#vault.writeRecord(shelfOf(category), key, record);
  }

  async readBase(baseHash?: string | null): Promise<AgendaTaskVersion | null> {
    return baseHash ? this.read("Bases", baseHash) : null;
  }

  /** Returns the version's hash. A base is written once and never changed. */
  async persistBase(version: AgendaTaskVersion): Promise<string> {
    const text = JSON.stringify(version);
    const baseHash = hashText(text);
    const stored = await this.readBase(baseHash);
    if (!stored) await this.write("Bases", baseHash, version);
    else if (JSON.stringify(stored) !== text) throw idempotencyConflict(`agenda-base-${shortDigest(baseHash)}`);
    return baseHash;
  }

  /** The id of the conflict that the item's marker points to, while it is active. */
  async markedConflict(category: "RecreateIntents" | "ActiveConflicts", itemId: string): Promise<string | null> {
    const marker = await this.read(category, itemId);
    return marker?.active && marker.itemId === itemId ? marker.conflictId : null;
  }

  async mark(
    category: "RecreateIntents" | "ActiveConflicts",
    { itemId, conflictId, active }: ConflictMarker,
  ): Promise<void> {
    const isSo = (await this.markedConflict(category, itemId)) === (active ? conflictId : null);
    if (!isSo) await this.write(category, itemId, { itemId, conflictId, active });
  }
}
