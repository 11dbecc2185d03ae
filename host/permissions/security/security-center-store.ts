/*
 * Keeps the security rules in memory as one settings object that is replaced whole. An update
 * names one section: it is checked, built into a new object, put in place and then saved through
 * the caller's `persist`, and a throw there puts the old object back. `hydrate` rebuilds stored
 * settings through the same `withSection` as updates, so both obey the same section rules, but it
 * saves nothing.
 */
import { isDeepStrictEqual } from "node:util";
import type { SecurityCenterSettings, SecurityCenterUpdate } from "../../../shared/approvals/security-center.ts";
import { isCount } from "../../../shared/rules.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import { assertRevisionIsCurrent, nextRevision } from "../revisions.ts";
import {
  createDefaultSecurityCenterSettings,
  refuseNewWildcards,
  securityRecord,
  securitySections,
  withSection,
} from "./security-center-settings.ts";

const storeName = "Security center settings";

/** The user's global rules. Every change raises the revision, by which waiting approvals notice it. */
export class SecurityCenterStore {
  readonly #platform: Platform;
  readonly #defaults: SecurityCenterSettings;
  /**
   * May be the very object in `#defaults`, so it is swapped for a new one and not edited in place;
   * the rollback in `update` relies on this too.
   */
  #settings: SecurityCenterSettings;

  constructor(platform: Platform = hostPlatform()) {
    this.#platform = platform;
    this.#defaults = createDefaultSecurityCenterSettings(platform);
    this.#settings = this.#defaults;
  }

  get revision(): number {
    return this.#settings.revision;
  }

  get(): SecurityCenterSettings {
    return structuredClone(this.#settings);
  }

  update(request: SecurityCenterUpdate, persist: () => void): SecurityCenterSettings {
    const previous = this.#settings;
    securityRecord(request, ["expectedRevision"], ["resetSection", ...securitySections]);
    assertRevisionIsCurrent(storeName, request.expectedRevision, previous.revision);
    const revision = nextRevision(storeName, previous.revision);

    // Counts a reset and the sections together: `files` with `resetSection: "files"` gives two
    // names and is refused, as is a request with none.
    const named = [request.resetSection, ...securitySections.filter((section) => request[section] !== undefined)];
    const [section, ...others] = named.filter((name) => name !== undefined);
    if (!section || others.length > 0 || !securitySections.includes(section)) {
      throw new Error("Update or reset exactly one security section.");
    }
    const value = request.resetSection ? this.#defaults[section] : request[section];
    const changed = withSection(previous, section, value, this.#platform);
    refuseNewWildcards(previous.files, changed.files);
    // In place before `persist`, which gets no argument and so has to find the new settings here.
    this.#settings = { ...changed, revision };
    try {
      persist();
    } catch (error) {
      this.#settings = previous;
      throw error;
    }
    return this.get();
  }

  hydrate(value: unknown): void {
    try {
      this.#settings = this.#restored(securityRecord(value, ["revision", ...securitySections]));
    } catch {
      // Settings are taken whole or not at all.
      this.#settings = this.#defaults;
    }
  }

  #restored(stored: Record<string, unknown>): SecurityCenterSettings {
    const { revision } = stored;
    if (!isCount(revision)) return this.#defaults;
    let settings = { ...this.#defaults, revision };
    for (const section of securitySections) settings = withSection(settings, section, stored[section], this.#platform);

    const { commands } = this.#defaults;
    // An update stores a raised revision, so at 0 an empty `ask` can't be the user's choice; at 2
    // it may be, and it stays empty.
    const predatesAskDefaults = revision === 0 && isDeepStrictEqual(settings.commands, { ...commands, ask: [] });
    return predatesAskDefaults ? { ...settings, commands } : settings;
  }
}
