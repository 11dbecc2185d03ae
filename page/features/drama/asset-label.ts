import type { DramaAssetRevision } from "../../../shared/drama/asset-records.ts";

/** The name under which an asset is chosen. A project may hold several versions of one asset, whose names are the same. */
export const assetLabel = ({ name, revision }: Pick<DramaAssetRevision, "name" | "revision">): string =>
  revision > 1 ? `${name} · v${revision}` : name;
