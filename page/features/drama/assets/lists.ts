/*
 * Fills the library object with its two lists of assets and narrows them down to the cards that
 * are drawn. refresh() stores what it read only while it is still wanted, then starts reading
 * usage without waiting for it. The other functions only select from the stored lists: first by
 * scope, then by type, then by name.
 */
import type { DramaAssetKind, DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { type AssetFilter, type AssetLibrary, say } from "./state.ts";
import { t } from "./texts.ts";
import { readUsage } from "./usage.ts";

/**
 * Reads both lists again. Rejects if they can't be read, which the screen then says by itself. Of several reads, only the
 * newest changes anything.
 */
export async function refresh(library: AssetLibrary): Promise<void> {
  const isNewest = library.reads.begin();
  // Asked again after the wait, as the user may have left or a newer read may have begun by then.
  const isCurrent = () => library.alive && isNewest();
  library.loadState = "loading";
  library.loadError = "";
  say(library, t("reading"));
  try {
    const { api, project } = library;
    if (!api.listPromptCorvantaDramaAssets) throw new Error(t("reading.noService"));
    // Without a project, or without the request for its assets, the second list is empty.
    const [assets, projectAssets = []] = await Promise.all([
      api.listPromptCorvantaDramaAssets(),
      project === undefined ? undefined : api.listPromptCorvantaDramaProjectAssets?.(project),
    ]);
    if (!isCurrent()) return;
    library.assets = assets;
    library.projectAssets = projectAssets;
    library.loadState = "ready";
    void readUsage(library);
  } catch (error) {
    // An outdated read resolves even if it failed, since the newer one tells the outcome.
    if (!isCurrent()) return;
    library.loadState = "failed";
    library.loadError = dramaAuthoringErrorMessage(error);
    throw error;
  } finally {
    if (isCurrent()) say(library, "");
  }
}

/** For a read whose failure the screen alone has to tell. */
export const refreshQuietly = (library: AssetLibrary): Promise<void> => refresh(library).catch(() => {});

const groups: Record<Exclude<AssetFilter, "all">, readonly DramaAssetKind[]> = {
  character: ["character", "subject", "prop"],
  scene: ["scene"],
};

export const listInScope = ({ scope, assets, projectAssets }: AssetLibrary): DramaAssetRevision[] =>
  scope === "project" ? projectAssets : assets;

export const ofType = (assets: readonly DramaAssetRevision[], type: AssetFilter): DramaAssetRevision[] =>
  assets.filter(({ kind }) => type === "all" || groups[type].includes(kind));

export function shownAssets(library: AssetLibrary): DramaAssetRevision[] {
  const query = library.query.trim().toLocaleLowerCase();
  // A blank query is trimmed to nothing, which every name includes.
  return ofType(listInScope(library), library.type).filter(({ name }) => name.toLocaleLowerCase().includes(query));
}
