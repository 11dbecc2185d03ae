/*
 * Asks the user to confirm, then deletes one asset revision through the host and reads the lists
 * again. An error up to the host's answer leaves deleteAsset as an exception, while a failed read
 * afterwards only changes the status text.
 */
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { openDramaDeleteConfirmation } from "../studio/delete-confirmation.ts";
import { refresh } from "./lists.ts";
import { type AssetLibrary, whileBusy } from "./state.ts";
import { t } from "./texts.ts";

/** Projects that use the asset keep it. */
export function askToDeleteAsset(library: AssetLibrary, asset: DramaAssetRevision): void {
  if (library.busy) return;
  const close = openDramaDeleteConfirmation({
    title: t("delete.title", { name: asset.name }),
    description: t("delete.text"),
    confirmLabel: t("delete.confirm"),
    onConfirm: () => whileBusy(library, () => deleteAsset(library, asset)),
  });
  // Kept so that leaving the library also closes this dialog.
  library.dialog = { close };
}

async function deleteAsset(library: AssetLibrary, { id, name }: DramaAssetRevision): Promise<void> {
  const { api } = library;
  if (!api.deletePromptCorvantaDramaAsset) throw new Error(t("delete.noService"));
  try {
    await api.deletePromptCorvantaDramaAsset({ assetRevisionId: id });
  } catch (error) {
    // The host's error is turned into a message meant for the user.
    throw new Error(dramaAuthoringErrorMessage(error));
  }
  // The library may have been left while the host was deleting.
  if (!library.alive) return;
  // Removed here already, so the card goes even if the lists can't be read again.
  library.assets = library.assets.filter((asset) => asset.id !== id);
  library.selected = undefined;
  // What has been deleted is never reported as a failure.
  library.status = await refresh(library).then(
    () => t("delete.done", { name }),
    () => t("delete.doneUnread"),
  );
  // The card that opened the dialog is gone, and takes no focus back.
  document.querySelector("[data-drama-delete-dialog]")?.addEventListener("close", library.focusSearch, { once: true });
}
