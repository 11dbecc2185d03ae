import { isHtmlArtifactPath } from "../../../shared/publishing/publish-source.ts";

/** A card's page goes on as its edited copy. Any other file is returned as it is. */
export async function latestVersionOf(path: string): Promise<string> {
  if (!isHtmlArtifactPath(path)) return path;
  return corvantaApi.findLatestHtmlVersion({ sourceHtmlPath: path }).catch(() => path);
}
