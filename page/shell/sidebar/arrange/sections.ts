import { draftSessionId } from "../../../../shared/media/revision/identity.ts";
import { commandWorkspaceKey } from "../../../../shared/paths.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import type { ProjectSummary } from "../../../../shared/workspace/workspace-context.ts";
import { isViewedSession } from "../../selectors.ts";
import { state } from "../../state.ts";
import { projectMeta } from "../marks-store.ts";
import { sidebarProjects } from "./projects.ts";
import { isSearching, threadsThatMatch } from "./search.ts";
import { studioPrefix } from "./thread-labels.ts";
import { sortedThreadSessions } from "./thread-order.ts";

export interface WorkspaceGroup {
  project: ProjectSummary;
  /** In the order in which they are shown. */
  sessions: RecentSessionSummary[];
  /** The threads that belong to no project: those of the default workspace. */
  isRecent: boolean;
}

/** What the thread list shows, from top to bottom. */
export interface SidebarSections {
  pinned: WorkspaceGroup[];
  projects: WorkspaceGroup[];
  recent: WorkspaceGroup;
}

export function sidebarSections(): SidebarSections {
  const { recentSessions = [], defaultWorkspacePath = "" } = state.bootstrap ?? {};
  const defaultKey = commandWorkspaceKey(defaultWorkspacePath);
  const listed = recentSessions.filter((thread) => !isStudioDraft(thread) || isViewedSession(thread.id));
  const threads = isSearching()
    ? threadsThatMatch(listed)
    : listed.filter((thread) => !isDramaShot(thread) || isViewedSession(thread.id));
  const byWorkspace = Map.groupBy(threads, ({ workspacePath }) => commandWorkspaceKey(workspacePath) || defaultKey);
  const group = (project: ProjectSummary, isRecent = false): WorkspaceGroup => ({
    project,
    sessions: sortedThreadSessions(byWorkspace.get(commandWorkspaceKey(project.path)) ?? []),
    isRecent,
  });

  const workspaces = sidebarProjects().map((project) => group(project));
  const isPinned = ({ project }: WorkspaceGroup) => projectMeta(project.path).pinned === true;
  return {
    pinned: workspaces.filter(isPinned),
    projects: workspaces.filter((candidate) => !isPinned(candidate)),
    recent: group({ name: "", path: defaultWorkspacePath }, true),
  };
}

/** What waits in a studio to be sent comes back there by itself. Its thread is empty until something is said in it. */
const isStudioDraft = ({ id, lastPrompt, isNamed, lifecycleState }: RecentSessionSummary): boolean =>
  (["image", "video"] as const).some((kind) => id.startsWith(draftSessionId(kind, ""))) &&
  !lastPrompt &&
  !isNamed &&
  lifecycleState === "draft";

/** A drama shows its shots itself, and there may be dozens. One in which the user has gone on talking is theirs. */
const isDramaShot = ({ id, title, lastPrompt }: RecentSessionSummary): boolean =>
  id.startsWith("prompt-corvanta-video-job-drama-") && oneLine(studioPrefix + lastPrompt).startsWith(title.trim());

/** In the order in which the list shows them. */
export const matchingThreadSessions = ({ pinned, projects, recent } = sidebarSections()): RecentSessionSummary[] =>
  [...pinned, ...projects, recent].flatMap(({ sessions }) => sessions);

/** The key by which the recent threads are unfolded. */
export const recentSectionKey = (): string => state.bootstrap?.defaultWorkspacePath || "__recent__";
