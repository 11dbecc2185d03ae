/** What the user marked a thread with; an absent `order` leaves it where the host lists it. */
export interface ThreadMeta {
  pinned?: boolean;
  archived?: boolean;
  unread?: boolean;
  order?: number;
}

export interface ProjectMeta {
  pinned?: boolean;
  /** Hidden from the sidebar until the user opens the folder again. */
  removed?: boolean;
  order?: number;
}

export const sidebarState = () => ({
  threadSearchQuery: "",
  /** The threads in whose messages the host has found the query. */
  threadSearchFoundIds: [] as readonly string[],
  threadSearchVisible: false,
  pinnedGroupExpanded: true,
  workspaceGroupExpanded: true,
  /** The projects section lists all its projects, not only the first ones. */
  projectsExpanded: false,
  recentGroupExpanded: true,
  /** Workspaces whose threads are folded away. */
  collapsedWorkspacePaths: new Set<string>(),
  /** Workspaces that list all their threads. */
  expandedSidebarWorkspacePaths: new Set<string>(),
  /** By session. */
  threadMeta: {} as Record<string, ThreadMeta>,
  /** By workspace path. */
  projectMeta: {} as Record<string, ProjectMeta>,
});
