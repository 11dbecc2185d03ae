/*
 * Stores one pair of map keys as a sealed string inside a small JSON file, with a copy beside it.
 * Reading undoes both layers and falls back to `noKeys` on a failure, while writing throws, so
 * that a caller learns that its keys weren't kept.
 */
import { existsSync } from "node:fs";
import { z } from "zod";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { keepCopy, previousFile, recoverFile, removeWithCopy } from "../../../core/storage/damaged-files.ts";
import type { SecretBox } from "../../../core/storage/secret-box.ts";
import type { AmapKeys } from "./map-keys.ts";

const Sealed = z.object({ keys: z.string() });
const Keys = z.object({ amapJsApiKey: z.string(), amapSecurityCode: z.string() });

export const noKeys: AmapKeys = { amapJsApiKey: "", amapSecurityCode: "" };

/**
 * One half is enough to be worth storing, though `resolveEffectiveAmapKeys` needs both to use
 * them.
 */
export const hasKey = ({ amapJsApiKey, amapSecurityCode }: AmapKeys): boolean =>
  amapJsApiKey !== "" || amapSecurityCode !== "";

const holds = { "zh-CN": "地图服务的 Key", "en-US": "The keys of the map service" };

/** Keeps the user's own keys of the map service, sealed. */
export class AmapKeyFile {
  readonly #path: string;
  readonly #secretBox: SecretBox;

  constructor(path: string, secretBox: SecretBox) {
    this.#path = path;
    this.#secretBox = secretBox;
  }

  /**
   * The copy counts too, or `restoreFieldSalesConfig` would write older keys over a pair that can
   * still be recovered.
   */
  exists(): boolean {
    return [this.#path, previousFile(this.#path)].some(existsSync);
  }

  /** Keys that this desktop can't open any more count as none: the user enters them again. */
  read(): AmapKeys {
    try {
      const stored = recoverFile(this.#path, { parse: (text) => Sealed.parse(JSON.parse(text)), holds });
      return stored ? Keys.parse(JSON.parse(this.#secretBox.open(stored.keys))) : noKeys;
    } catch {
      return noKeys;
    }
  }

  write(keys: AmapKeys): void {
    // Clearing both keys needs no secure storage, so this comes before that check.
    if (!hasKey(keys)) {
      removeWithCopy(this.#path);
      return;
    }
    // Thrown before the file is touched, so the keys stored earlier remain.
    if (!this.#secretBox.available) throw new Error("系统的安全存储不可用，地图 Key 未保存。");
    writeFileAtomicSync(this.#path, JSON.stringify({ keys: this.#secretBox.seal(JSON.stringify(keys)) }), {
      mode: 0o600,
    });
    keepCopy(this.#path);
  }
}
