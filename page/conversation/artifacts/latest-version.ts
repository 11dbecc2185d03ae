import type { HtmlPageVersion } from "../../../shared/publishing/html-studio.ts";
import { isHtmlArtifactPath } from "../../../shared/publishing/publish-source.ts";

/** A card's page goes on as its edited copy, or as its project has built it. Any other file is returned as it is. */
export async function shownVersionOf(path: string): Promise<HtmlPageVersion> {
  const itself = { path, needsSite: false };
  if (!isHtmlArtifactPath(path)) return itself;
  return corvantaApi.findLatestHtmlVersion({ sourceHtmlPath: path }).catch(() => itself);
}

export const latestVersionOf = async (path: string): Promise<string> => (await shownVersionOf(path)).path;
