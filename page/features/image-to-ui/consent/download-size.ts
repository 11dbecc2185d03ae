import { t } from "../texts.ts";

/** In megabytes, as installers and app stores count them. */
export function formatDownloadSize(bytes: number | null): string {
  if (bytes === null) return t("unknownSize");
  const megabytes = bytes / 1_000_000;
  return megabytes >= 1_000 ? `${(megabytes / 1_000).toFixed(1)} GB` : `${Math.max(1, Math.round(megabytes))} MB`;
}
