import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { writeFileAtomicSync } from "../../core/storage/atomic-file.ts";
import { setAside } from "../../core/storage/damaged-files.ts";
import { noSecureStorage, type SecretBox } from "../../core/storage/secret-box.ts";
import {
  mapProviderSecrets,
  openProviderSecrets,
  providerSecrets,
  sealProviderSecrets,
  stripReferencedProviderSecrets,
} from "./provider-secrets.ts";
import { createDefaultProviderSettings, normalizeProviderSettings } from "./provider-settings.ts";

const fileName = "provider-settings.json";

interface StoredSettings {
  /** The file's content as it stands. */
  content: unknown;
  /** The content in its valid form, the keys still sealed. */
  sealed: ProviderSettings;
  isLegacy: boolean;
}

/** The provider settings in their file, which is read anew each time. */
export class ProviderStore {
  readonly #file: string;
  readonly #legacyFile: string | undefined;
  readonly #box: SecretBox;
  /**
   * Stands in for the file while that can't be read: the workbench keeps what it is told here, and the next start would
   * write it over a file that is whole.
   */
  #latest: ProviderSettings | undefined;
  /** Keys that could not be sealed and so are in no file, by their owners. */
  #unsealed = new Map<string, string>();
  readonly #warnings = new Set<string>();

  constructor(folder: string, legacyStorageRoot?: string, box: SecretBox = noSecureStorage) {
    this.#file = join(folder, fileName);
    this.#legacyFile = legacyStorageRoot === undefined ? undefined : join(legacyStorageRoot, fileName);
    this.#box = box;
  }

  /** Never fails: the latest settings stand in for those that cannot be read, and at first the defaults. */
  read(): ProviderSettings {
    const known = this.#latest ?? createDefaultProviderSettings();
    try {
      const stored = this.#load();
      if (!stored) {
        this.write(known);
        return known;
      }
      this.#latest = this.#open(stored);
      return this.#latest;
    } catch (error) {
      // What keeps the file from being read may pass, so nothing is written over it.
      this.#warn(
        "The provider settings could not be read or created; the latest ones are used for now.",
        (error as Error).message,
      );
      return known;
    }
  }

  write(settings: ProviderSettings): ProviderSettings {
    const normalized = stripReferencedProviderSecrets(normalizeProviderSettings(settings));
    this.#latest = normalized;
    const stored = this.#load();
    const sealed = sealProviderSecrets(normalized, stored?.sealed, this.#box);
    if (!holds(stored, sealed)) this.#save(sealed);
    this.#unsealed = leftOut(normalized, sealed);
    if (this.#unsealed.size > 0) {
      this.#warn("Secure storage is not available: provider keys are kept until the application ends.");
    }
    return normalized;
  }

  /** The legacy file counts as long as there is no other. A file that holds no valid settings is set aside. */
  #load(): StoredSettings | undefined {
    const text = readIfThere(this.#file);
    const legacyText = text === undefined && this.#legacyFile ? readIfThere(this.#legacyFile) : undefined;
    const source = text ?? legacyText;
    if (source === undefined) return undefined;
    try {
      const content: unknown = JSON.parse(source);
      return { content, sealed: normalizeProviderSettings(content), isLegacy: text === undefined };
    } catch {
      // The error itself stays unsaid: it quotes the file, which may hold a key.
      this.#warn("The provider settings file is not valid; the defaults take its place.");
      if (text !== undefined) setAside(this.#file);
      return undefined;
    }
  }

  #open(stored: StoredSettings): ProviderSettings {
    const settings = mapProviderSecrets(
      openProviderSecrets(stored.sealed, this.#box),
      (secret, owner) => secret || (this.#unsealed.get(owner) ?? ""),
    );
    const sealed = sealProviderSecrets(settings, stored.sealed, this.#box);
    // Keys that stand in the clear stay where they are until they can be sealed.
    if (!holds(stored, sealed) && leftOut(settings, sealed).size === 0) {
      try {
        this.#save(sealed);
      } catch (error) {
        this.#warn("The provider settings could not be brought up to date in their file.", (error as Error).message);
      }
    }
    return settings;
  }

  #save(sealed: ProviderSettings): void {
    writeFileAtomicSync(this.#file, JSON.stringify(sealed, null, 2), { mode: 0o600 });
  }

  /** Settings are read for every model call, so each warning is given once. */
  #warn(message: string, ...details: unknown[]): void {
    if (this.#warnings.has(message)) return;
    this.#warnings.add(message);
    console.warn(message, ...details);
  }
}

/** Whether the file's content is already what would be written. */
function holds(stored: StoredSettings | undefined, sealed: ProviderSettings): boolean {
  return stored?.isLegacy === false && JSON.stringify(stored.content) === JSON.stringify(sealed);
}

/** The secrets of the settings that their sealed form does not hold. */
function leftOut(settings: ProviderSettings, sealed: ProviderSettings): Map<string, string> {
  const kept = providerSecrets(sealed);
  return new Map([...providerSecrets(settings)].filter(([owner, secret]) => secret && !kept.get(owner)));
}

function readIfThere(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}
