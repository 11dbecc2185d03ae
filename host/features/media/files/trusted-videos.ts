import { isAbsolute, join } from "node:path";
import { isText } from "../../../../shared/rules.ts";
import { isInside, realPathOf, statsOf } from "../../../core/path-identity.ts";
import { GENERATED_VIDEOS_FOLDER } from "../output/output-folders.ts";

type KnownProject = { path: string } | null | undefined;

const isAbsolutePath = (path: unknown): path is string => isText(path) && isAbsolute(path);

/** The real path of the known project's folder of generated videos that contains the video, or null. */
export function resolveTrustedGeneratedVideosRoot(
  videoPath: unknown,
  { activeProject, recentProjects }: { activeProject: KnownProject; recentProjects: readonly KnownProject[] },
): string | null {
  const video = isAbsolutePath(videoPath) ? realPathOf(videoPath) : null;
  if (!video || !statsOf(video)?.isFile()) return null;
  for (const project of [activeProject, ...recentProjects]) {
    const workspace = isAbsolutePath(project?.path) && realPathOf(project.path);
    const root = workspace && realPathOf(join(workspace, GENERATED_VIDEOS_FOLDER));
    // Nothing is generated into a linked folder that leaves the workspace.
    if (root && isInside(root, workspace) && statsOf(root)?.isDirectory() && isInside(video, root)) return root;
  }
  return null;
}
