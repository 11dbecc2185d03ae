import type { WorkspaceTreeEntry } from "../../../../shared/workspace/workspace-tree.ts";
import { viewedWorkspacePath } from "../../chrome/names.ts";
import { clearRuntimeError, setRuntimeError } from "../../notices.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { t } from "../texts.ts";

const LEVELS_PER_LOAD = 4;
const FOLDERS_OPEN_AT_FIRST = 8;

/** Compared by identity; null while no load is under way. */
let latestLoad: { root: string } | null = null;

/** On the welcome surface, the folder in which the new thread will work. */
export function fileTreeRootPath(): string {
  if (!state.welcomeThreadPending) return viewedWorkspacePath();
  return state.welcomeProjectSelectionPath || state.bootstrap?.defaultWorkspacePath || "";
}

export const isTreeExpanded = (path: string): boolean => state.expandedWorkspaceTreePaths[path] === true;

export function setTreeExpanded(path: string, expanded: boolean): void {
  state.expandedWorkspaceTreePaths = { ...state.expandedWorkspaceTreePaths, [path]: expanded };
}

/** Lists the viewed workspace, unless the tree shows it or is about to. */
export function followViewedWorkspace(): void {
  if ((latestLoad?.root ?? state.workspaceTreeRoot) !== fileTreeRootPath()) void refreshWorkspaceTree();
}

/** An answer is dropped when a newer load has begun or another workspace is viewed by then. */
export async function refreshWorkspaceTree(): Promise<void> {
  const load = { root: fileTreeRootPath() };
  latestLoad = load;
  const [outcome] = await Promise.allSettled([load.root ? loadFolder(load.root) : []]);
  if (latestLoad !== load) return;
  latestLoad = null;
  if (load.root === fileTreeRootPath()) {
    clearRuntimeError(t("treeFailed"));
    if (outcome.status === "rejected") setRuntimeError(t("treeFailed"), outcome.reason);
    showTree(load.root, outcome.status === "fulfilled" ? outcome.value : []);
  }
  render();
}

/** Nobody asked for this look, so a failure isn't told, and a load that is under way comes first. */
export async function takeNewFiles(): Promise<void> {
  const { workspaceTreeRoot: root, workspaceTree: shown } = state;
  if (!root || latestLoad) return;
  const tree = await loadFolder(root).catch(() => shown);
  if (state.workspaceTree !== shown || JSON.stringify(tree) === JSON.stringify(shown)) return;
  showTree(root, tree);
  render();
}

function showTree(root: string, tree: WorkspaceTreeEntry[]): void {
  state.workspaceTree = tree;
  state.workspaceTreeRoot = root;
  for (const { path } of tree.filter(({ kind }) => kind === "directory").slice(0, FOLDERS_OPEN_AT_FIRST)) {
    if (!(path in state.expandedWorkspaceTreePaths)) setTreeExpanded(path, true);
  }
}

async function loadFolder(workspacePath: string): Promise<WorkspaceTreeEntry[]> {
  return withOpenFolders(await corvantaApi.getWorkspaceTree({ workspacePath, maxDepth: LEVELS_PER_LOAD }));
}

/** A folder at the depth limit comes without children; once the user has opened it, it is asked for by itself. */
function withOpenFolders(entries: WorkspaceTreeEntry[]): Promise<WorkspaceTreeEntry[]> {
  return Promise.all(
    entries.map(async (entry) => {
      if (entry.kind === "file" || !isTreeExpanded(entry.path)) return entry;
      return { ...entry, children: await (entry.children ? withOpenFolders(entry.children) : loadFolder(entry.path)) };
    }),
  );
}
