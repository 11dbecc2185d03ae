import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { openDramaDeleteConfirmation } from "../studio/delete-confirmation.ts";
import { refreshQuietly } from "./lists.ts";
import { type AssetLibrary, isInLibrary, say, whileBusy } from "./state.ts";
import { t } from "./texts.ts";

export async function addToProject(library: AssetLibrary, asset: DramaAssetRevision): Promise<void> {
  const attach = library.api.attachPromptCorvantaDramaAsset;
  await changeReference(library, asset, attach, () => t("project.added", { name: asset.name })).catch(() => {});
}

export function askToRemoveFromProject(library: AssetLibrary, asset: DramaAssetRevision): void {
  const detach = library.api.detachPromptCorvantaDramaAsset;
  if (library.busy || library.project === undefined || !detach) return;
  const { name } = asset;
  const close = openDramaDeleteConfirmation({
    title: t("remove.title", { name }),
    description: t("remove.text"),
    confirmLabel: t("remove"),
    onConfirm: () =>
      changeReference(
        library,
        asset,
        (request) => detach({ ...request, confirmed: true }),
        () => t(isInLibrary(library, asset) ? "project.removedButKept" : "project.removed", { name }),
      ),
  });
  library.dialog = { close };
}

/** Rejects with a sentence for the user, which the status line shows as well. */
async function changeReference(
  library: AssetLibrary,
  { id: assetRevisionId }: DramaAssetRevision,
  change: ((request: { projectId: string; assetRevisionId: string }) => Promise<unknown>) | undefined,
  done: () => string,
): Promise<void> {
  const { project: projectId } = library;
  if (library.busy || projectId === undefined) return;
  if (!change) return say(library, t("project.noService"));
  await whileBusy(library, async () => {
    try {
      await change({ projectId, assetRevisionId });
    } catch (error) {
      library.status = dramaAuthoringErrorMessage(error);
      throw new Error(library.status);
    }
    await refreshQuietly(library);
    library.status = done();
  });
}
