/*
 * Refreshes the bootstrap data on request and keeps the card's sync state in step: refreshing,
 * then idle or failed. Overlapping calls share one guard, and only the latest may settle the
 * state.
 */
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { generations } from "../../shell/guards.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { refreshBootstrap } from "../../shell/threads/bootstrap-refresh.ts";

const syncs = createLatestOnlyGuard();

/** Reads the viewed thread's permissions again; the card waits meanwhile. */
export async function refreshPermissionPolicy(): Promise<void> {
  const isLatest = syncs.begin();
  state.permissionSync = "refreshing";
  render();
  const refresh = refreshBootstrap(true, false);
  // Read after the refresh has started, so a step that the call itself makes at once isn't
  // mistaken for a later refresh.
  const generation = generations.bootstrapRefreshGeneration;
  // A failure is logged and leaves undefined, which counts as not applied.
  const applied = await refresh.catch((error) => console.warn("Permission synchronization failed", error));
  if (!isLatest()) return;
  // A later refresh brings the permissions along.
  const isOvertaken = generation !== generations.bootstrapRefreshGeneration;
  state.permissionSync = applied || isOvertaken ? "idle" : "failed";
  render();
}
