/*
 * Remembers which builds have already been announced, as strings such as "1.2.3@2" made of version
 * and internal version. updateIdentity() names a build, and the read and write functions carry the
 * set of names through storage.
 */
import type { DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import { readStoredValue, writeStoredValue } from "../../controls/stored-value.ts";
import { isReadyToInstall } from "./update-view-model.ts";

const SEEN_KEY = "corvanta.seen-updates";
const mostRemembered = 20;

const isIdentity = (value: unknown): value is string =>
  typeof value === "string" && value.length < 80 && /^\d+\.\d+\.\d+@\d+$/.test(value);

/** Names a newer build that is ready to be installed; null while there is none. */
export function updateIdentity(snapshot: DesktopUpdateSnapshot): string | null {
  const { enabled, availableVersion, availableInternalVersion, currentInternalVersion } = snapshot;
  const identity = `${availableVersion}@${availableInternalVersion}`;
  const isNewer = (availableInternalVersion ?? 0) > currentInternalVersion;
  // A null version would give "null@2", which isIdentity turns down.
  return enabled && isNewer && isReadyToInstall(snapshot) && isIdentity(identity) ? identity : null;
}

export function readSeenUpdates(): Set<string> {
  try {
    // Stored data may have any shape: entries that are no identity are dropped, and a value that
    // is no array throws into the catch.
    return new Set(
      (JSON.parse(readStoredValue(SEEN_KEY) ?? "[]") as unknown[]).slice(-mostRemembered).filter(isIdentity),
    );
  } catch {
    // At worst an update is announced a second time.
    return new Set();
  }
}

export function writeSeenUpdates(seen: ReadonlySet<string>): void {
  // A Set keeps insertion order, so the ones added latest are kept.
  writeStoredValue(SEEN_KEY, JSON.stringify([...seen].slice(-mostRemembered)));
}
