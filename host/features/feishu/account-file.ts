import { hash, randomUUID } from "node:crypto";
import { readFile, rename, rm } from "node:fs/promises";
import { join, resolve } from "node:path";
import { isRecord } from "../../../shared/rules.ts";
import { writeFileAtomic } from "../../core/storage/atomic-file.ts";
import type { LarkCliProfile } from "./client/profile.ts";
import { corruptFileError, fileError, schemaError } from "./errors.ts";

const FORMAT_VERSION = 1;

export interface AccountFileOptions<Content> {
  folder: string;
  context: LarkCliProfile & { accountId?: string };
  /** Begins the diagnostics ids of its failures. */
  name: string;
  /** Gets the members after the identity. Returns null for content that isn't valid. */
  parse(content: Record<string, unknown>): Content | null | undefined;
  /** Leaves a corrupt file in place, so that every read fails until somebody mends it. */
  keepsCorruptFile?: boolean;
  /** A longer file is refused, and the old one stays. */
  maxBytes?: number;
}

/** A private JSON file of one profile and account. It begins with their identity, so another's copy counts as corrupt. */
export class AccountFile<Content extends object> {
  readonly #options: AccountFileOptions<Content>;
  readonly #identity: Record<string, unknown>;
  readonly #path: string;

  constructor(options: AccountFileOptions<Content>) {
    const { profileId, configRoot, accountId = null } = options.context;
    const configRootHash = hash("sha256", resolve(configRoot));
    const name = hash("sha256", [profileId, configRootHash, accountId ?? "unbound"].join("\0"));
    this.#options = options;
    this.#identity = { version: FORMAT_VERSION, profileId, configRootHash, accountId };
    this.#path = join(options.folder, `${name}.json`);
  }

  /** Returns null when there is no file. A corrupt one is moved aside, and this read fails. */
  async read(): Promise<Content | null> {
    const { name, keepsCorruptFile } = this.#options;
    const text = await readFile(this.#path, "utf8").catch(({ code }) => {
      if (code !== "ENOENT") throw fileError(`${name}-read`);
      return null;
    });
    if (text === null) return null;
    const content = this.#parse(text);
    if (content) return content;
    // If it can't be moved, the next read reports it again.
    if (!keepsCorruptFile) await rename(this.#path, `${this.#path}.quarantine.${randomUUID()}`).catch(() => {});
    throw corruptFileError(`${name}-corrupt`);
  }

  async write(content: Content): Promise<void> {
    const { name, maxBytes = Number.POSITIVE_INFINITY } = this.#options;
    const text = Buffer.from(JSON.stringify({ ...this.#identity, ...content }));
    if (text.length > maxBytes) throw schemaError(`${name}-limit`);
    await writeFileAtomic(this.#path, text, { mode: 0o600 }).catch(() => {
      throw fileError(`${name}-write`);
    });
  }

  async remove(): Promise<void> {
    await rm(this.#path, { force: true }).catch(() => {
      throw fileError(`${this.#options.name}-remove`);
    });
  }

  #parse(text: string): Content | null | undefined {
    const document = parseJson(text);
    if (!isRecord(document)) return null;
    if (Object.entries(this.#identity).some(([key, value]) => document[key] !== value)) return null;
    return this.#options.parse(
      Object.fromEntries(Object.entries(document).filter(([key]) => !(key in this.#identity))),
    );
  }
}

/** Returns undefined for a text that isn't JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
