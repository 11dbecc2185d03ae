/*
 * Selects an asset and reads which projects use it, drawing once while reading and once with the
 * result or failure.
 */
import { type AssetLibrary, findAsset } from "./state.ts";

export function selectAsset(library: AssetLibrary, id: string): void {
  library.selected = id;
  void readUsage(library);
}

/** Looks up the projects that use the selected asset. */
export async function readUsage(library: AssetLibrary): Promise<void> {
  const { api, selected } = library;
  // Begun before the early return, so that a selection without an asset also counts as a newer
  // read than one still running.
  const isNewest = library.usageReads.begin();
  if (selected === undefined || !findAsset(library, selected)) return;
  library.usage = { state: "reading" };
  library.render();
  const usage = await api
    .getPromptCorvantaDramaAssetUsage?.({ assetRevisionId: selected })
    .then(({ projects }) => ({ state: "ready" as const, projects }))
    .catch(() => ({ state: "failed" as const }));
  if (!usage || !isNewest()) return;
  library.usage = usage;
  library.render();
}
