import { dirname, join } from "node:path";

/** The folder of all files of assets, beside the workbench document. */
export const assetStorageRoot = ({ storageFile }: { storageFile: string }): string =>
  join(dirname(storageFile), "prompt-corvanta-assets");
