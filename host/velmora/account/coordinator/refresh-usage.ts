/*
 * Fetches the usage for the stored key and keeps it on the connection, which operations share.
 * Since nothing is locked, each await may let another operation in, so the result is kept only if
 * attempt, key and reading number still fit. Otherwise the caller gets whatever usage is current.
 */
import type { VelmoraUsageSnapshot } from "../../../../shared/account/usage.ts";
import { unavailableUsage } from "../account-records.ts";
import { type AccountConnection, credentialMatches } from "./account-connection.ts";

/** Never fails, and waits for no other operation: an answer that comes too late is dropped. */
export async function refreshUsage(connection: AccountConnection): Promise<VelmoraUsageSnapshot> {
  const { store, credentials, fetchUsage } = connection.dependencies;
  const attempt = connection.attempt();
  const credential = await credentials.read().catch(() => null);
  const state = connection.currentState ?? (await store.read().catch(() => null));
  if (!attempt.isCurrent()) return connection.currentUsage;

  if (!credential || !state || !credentialMatches(credential, state)) {
    connection.currentUsage = unavailableUsage();
    return connection.currentUsage;
  }
  connection.usageReadings += 1;
  const reading = connection.usageReadings;
  const usage = await fetchUsage(credential.apiKey, credential.siteId).catch(() =>
    unavailableUsage(undefined, "remote"),
  );
  const isWanted = !connection.currentState || credentialMatches(credential, connection.currentState);
  // Readings may finish out of order: if reading 2 is kept first, reading 1 fails 1 > 2 and can't
  // overwrite it.
  if (attempt.isCurrent() && isWanted && reading > connection.keptUsageReading) {
    connection.currentUsage = usage;
    connection.keptUsageReading = reading;
  }
  return connection.currentUsage;
}
