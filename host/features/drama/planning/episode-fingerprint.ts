import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { authoringSource } from "../../../../shared/drama/authoring-source.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaEpisodeAuthoringContext } from "../authoring/authoring-context.ts";
import { sha256Of } from "../projects/identifiers.ts";

/** Changes with everything that a plan or a check is made from, and with nothing that a save only writes out. */
export function dramaEpisodeFingerprint(project: DramaProjectDocument, episodeId: string): string {
  const context = dramaEpisodeAuthoringContext(project, episodeId);
  // The shots as the page and the host agree on them: the first save after a plan fills in their defaults.
  const { brief, shots, ...settings } = context;
  return sha256Of(canonicalJson([settings, authoringSource(project, { episodeId })]));
}
