/*
 * Builds the elements of the drama studio inside the given panel, together with the workspace
 * object that holds the studio's state. The workspace's render and screen functions pass that same
 * object on to the functions of the frame, so they all work on one state. Binding also registers a
 * listener on the window that saves unsaved edits when the page goes away.
 */
import type { StudioPage } from "../../prompt-studio/studio-page.ts";
import { createAssetImages } from "../asset-image.ts";
import { renderStudio, showScreen, updateTaskNotice } from "./frame.ts";
import { readRememberedPlace } from "./remembered-place.ts";
import type { DramaScreens } from "./screens.ts";
import type { DramaWorkspace } from "./workspace.ts";
import "../look/look.css";
import "./studio.css";

type Ways = Pick<DramaWorkspace, "onOpenAssets" | "onChooseInspiration" | "onCreateMaterial">;

export interface DramaWorkspaceOptions extends Ways {
  page: StudioPage;
  screens: DramaScreens;
  panel: HTMLElement;
  tools: HTMLElement;
}

/** Makes the studio with what the page remembers of it. Nothing is read or shown yet. */
export function bindPromptCorvantaDramaProject(options: DramaWorkspaceOptions): DramaWorkspace {
  const { page, panel } = options;
  const { billing } = page.studios;
  const part = (name: string, tag = "div") => Object.assign(document.createElement(tag), { className: name });
  const shell = part("drama-studio");
  const statusLine = part("drama-status");
  const body = part("drama-entry-host", "main");
  statusLine.dataset.dramaProjectStatus = "";
  statusLine.role = "status";
  shell.append(body);
  panel.append(shell, statusLine);

  // The order of the spreads matters: the remembered place can replace values listed above it, but
  // not those below.
  const workspace: DramaWorkspace = {
    ...options,
    api: page.api,
    shell,
    statusLine,
    // These arrows name `workspace` before it is assigned. That works because they run only after
    // the object is complete.
    render: () => renderStudio(workspace),
    updateTaskNotice: () => updateTaskNotice(workspace),
    showScreen: (name) => showScreen(workspace, name),
    screen: { name: "entry", body },
    images: createAssetImages(page.thumbnailAddress, page.filmAddress),
    imageBilling: billing.image,
    videoBilling: billing.video,
    isOpen: false,
    projects: [],
    ...readRememberedPlace(),
    quickRequestIds: new Map(),
    quickAssets: [],
    directorAvailable: false,
    dirty: false,
    busy: false,
    isOutdated: false,
    authoringRequests: 0,
    projectMutationVersion: 0,
    deletedProjectIds: new Set(),
    pollTimer: undefined,
    listVersion: undefined,
    acceptedProjects: 0,
    professionalController: undefined,
    canvasDispose: undefined,
    settlementDispose: undefined,
    directorDispose: undefined,
    deleteDispose: undefined,
    taskDispose: undefined,
    tutorial: undefined,
    tutorialMedia: undefined,
  };
  // The window closes or reloads: what was typed last still reaches the host, though nobody is left to hear how it went.
  addEventListener("beforeunload", () => {
    // The save is started but not awaited, and the empty catch keeps a rejection from being
    // reported as unhandled.
    if (workspace.dirty) workspace.screens.savePlan(workspace).catch(() => {});
  });
  return workspace;
}
