/*
 * Wraps an edit so that its caller hears of success only after the save. The edit runs at once on
 * the host's memory; pictures of the state before and after it are kept while the disk works. If
 * the save fails, entries that still look as the edit left them go back, the result is persisted
 * again and the error is passed on. "Unchanged" means the same object, so this relies on
 * `storedDramaProjects` giving the same object for an entry that nobody has touched.
 */
import type { PromptCorvantaDramaProjectState } from "../../../shared/drama/project-records.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { storedDramaProjects } from "./stored-drama.ts";

/** Answers an edit of projects or assets once it is on disk. One that the disk refuses is taken back. */
export const editedWhenSaved =
  <Args extends unknown[], Result>(
    host: CorvantaBackendHost,
    edit: (...args: Args) => Result,
  ): ((...args: Args) => Promise<Result>) =>
  async (...args) => {
    const assets = host.promptCorvantaAssets;
    const before = storedDramaProjects(host);
    // Outside the try: an edit that throws rejects the promise before a save is awaited, and
    // nothing is taken back.
    const result = edit(...args);
    // Both pictures are taken before the await, since other edits can run during it.
    const editedAssets = host.promptCorvantaAssets;
    const edited = storedDramaProjects(host);
    try {
      await host.saved();
    } catch (error) {
      if (host.promptCorvantaAssets === editedAssets) host.promptCorvantaAssets = assets;
      takeBack(host, before, edited);
      host.schedulePersist();
      throw error;
    }
    return result;
  };

/** What has changed once more since the edit stays: a video that was paid for may have come in. */
function takeBack(
  host: CorvantaBackendHost,
  before: PromptCorvantaDramaProjectState,
  edited: PromptCorvantaDramaProjectState,
): void {
  const now = storedDramaProjects(host);
  const { projects, templates, staleShotIdsByProject: stale } = host.promptCorvantaDramaProjects;
  restoreEntries(projects, now.projects, before.projects, edited.projects);
  restoreEntries(templates, now.templates, before.templates, edited.templates);
  // Marks go for projects that had none before the edit; those of other projects stay as they are.
  for (const id of Object.keys(stale)) if (!Object.hasOwn(before.staleShotIdsByProject, id)) delete stale[id];
}

function restoreEntries<Entry extends { id: string }>(
  entries: Entry[],
  now: readonly Entry[],
  before: readonly Entry[],
  edited: readonly Entry[],
): void {
  const earlier = new Map(before.map((entry) => [entry.id, entry]));
  const later = new Map(edited.map((entry) => [entry.id, entry]));
  // Say the edit turned A1 into A2 and added C. If neither has changed since, A becomes a copy of
  // A1 and C is dropped; if C has changed again, it stays. `now` is matched by index, so it must
  // have the order of `entries`.
  const restored = entries.flatMap((entry, index) => {
    const known = earlier.get(entry.id);
    const isUntouched = now[index] === later.get(entry.id);
    if (!isUntouched || known === now[index]) return [entry];
    return known ? [copyPlainData(known)] : [];
  });
  // Filled in place, because the host's state holds this very array.
  entries.splice(0, entries.length, ...restored);
}
