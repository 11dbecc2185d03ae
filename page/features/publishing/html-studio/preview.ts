/*
 * Takes a page from its path to the preview frame and keeps the studio's state in step with what
 * the frame does. A load starts with beginLoading, which empties the frame and gives out a new
 * token. The page is then read, prepared and shown, and the frame's load event or a timeout ends
 * the wait. Work that resumes after an await compares its token with the studio's, so an overtaken
 * load changes nothing. The page and its edits live outside the frame, so a lost frame can be
 * filled again from memory.
 */
import { isHtmlArtifactPath } from "../../../../shared/publishing/publish-source.ts";
import { RUN_STOPPED } from "../../../../shared/publishing/runs.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import type { LeaveCause } from "../../../preview-frame/sandboxed-frame.ts";
import { showEdits } from "./editing.ts";
import { readStudioPage, type StudioPage } from "./editor/preview-document.ts";
import { PageEdits } from "./edits.ts";
import { restoreChanges } from "./kept-changes.ts";
import type { Studio } from "./studio.ts";
import type { TextKey } from "./texts.ts";

export const HTML_STUDIO_PREVIEW_TIMEOUT_MS = 15_000;
const usualLength = 20_000_000;
const usualTexts = 10_000;

/**
 * What depends on a living editor in the frame. Starting a load and failing both reset it, so
 * neither leaves the panel in editing mode without a page.
 */
const withoutEditor = {
  editorReady: false,
  imageCount: 0,
  editableTextCount: 0,
  editing: false,
  selectedImageId: "",
  contextPoint: null,
} satisfies Partial<Studio>;

/** Returns true if the file was taken. */
export function setSourcePath(studio: Studio, sourcePath: string): boolean {
  const path = sourcePath.trim();
  if (!isHtmlArtifactPath(path)) {
    studio.say("notHtml");
    return false;
  }
  // An artifact's card gets here even while the panel's own controls are disabled.
  if (studio.hasUnsavedChanges) {
    // Loading even the same path again would drop the edits, so it is accepted without a load, and
    // another path is refused.
    const isShown = path === studio.activeSourcePath;
    studio.say(isShown ? undefined : "saveFirst");
    return isShown;
  }
  studio.activeSourcePath = path;
  studio.isWarned = false;
  // Reset before the load, because restoring kept changes may set it again.
  studio.prefersProject = false;
  studio.lastSaved = null;
  void loadPreview(studio);
  return true;
}

export async function pickSource(studio: Studio): Promise<void> {
  try {
    const path = await studio.api.pickHtmlStudioSource();
    if (path) setSourcePath(studio, path);
  } catch (error) {
    studio.say("readFailed", errorReason(error));
  }
}

/** Reads the page anew, without what was edited before. */
export async function loadPreview(studio: Studio): Promise<void> {
  const token = beginLoading(studio);
  // Emptied before the read, so nothing of the previous page can be saved under the new path. With
  // the edits gone, the next drawing also deletes the copy of them that was kept in storage.
  Object.assign(studio, {
    page: null,
    edits: new PageEdits({ texts: [] }),
    isRedrawn: false,
  } satisfies Partial<Studio>);
  studio.say();

  let failure: TextKey = "readFailed";
  try {
    const read = await studio.api.readHtmlStudioPreview({ sourceHtmlPath: studio.activeSourcePath });
    // Another load may have started during the read, and the studio's fields belong to that one
    // now.
    if (token !== studio.previewToken) return;
    if ("unbuilt" in read) {
      Object.assign(studio, { project: read.unbuilt, previewState: "unbuilt" } satisfies Partial<Studio>);
      return studio.say();
    }
    const { html, digest, baseAddress, pathInSite, project } = read;
    // From here on the file has been read, so a failure is reported as one of loading.
    failure = "loadFailed";
    // A checkout serves the scheme under another address, and `<base>` needs the one that the browser really asks for.
    const { url } = await fetch(baseAddress);
    const page = readStudioPage(html, url, pathInSite);
    const isRedrawn = await page.drawsItself();
    if (token !== studio.previewToken) return;
    const edits = new PageEdits(page.numbered);
    Object.assign(studio, { page, digest, edits, project, isRedrawn } satisfies Partial<Studio>);
    // Needs the page, digest and edits assigned above: the first two are part of the id under
    // which changes were kept, and the changes are added to the third.
    restoreChanges(studio);
    // Large pages get more time. 40,000,000 characters give 2 and so 30 seconds, 30,000 texts give
    // 3 and so 45 seconds, and a small page stays at 15.
    studio.patience = Math.max(1, html.length / usualLength, page.numbered.texts.length / usualTexts);
    showPage(studio, page);
  } catch (error) {
    if (token === studio.previewToken) fail(studio, failure, errorReason(error));
  }
}

/** For a page that its project hasn't built yet. */
export async function buildPage(studio: Studio): Promise<void> {
  const { activeSourcePath: sourceHtmlPath } = studio;
  studio.isBuilding = true;
  studio.say();
  try {
    const built = await studio.api.buildHtmlStudioPage({ sourceHtmlPath });
    // A build takes a while. If another page was opened meanwhile, the result isn't forced on the
    // user.
    if (sourceHtmlPath === studio.activeSourcePath) setSourcePath(studio, built);
  } catch (error) {
    const reason = errorReason(error);
    // A build that was stopped on request isn't reported as a failure.
    studio.say(reason === RUN_STOPPED ? undefined : "notBuilt", reason);
  } finally {
    studio.isBuilding = false;
    studio.render();
  }
}

/** Also the way out of a page that hangs: unsaved edits are shown again. */
export function reloadPreview(studio: Studio): void {
  const { page, hasUnsavedChanges } = studio;
  if (!page || !hasUnsavedChanges) {
    void loadPreview(studio);
    return;
  }
  // Resets the editor's state but leaves page and edits alone, so the page can be shown from
  // memory without reading the file.
  beginLoading(studio);
  studio.say();
  showPage(studio, page);
}

/** Returns the load's token. */
function beginLoading(studio: Studio): string {
  const previewToken = crypto.randomUUID();
  // The timer of the load before would otherwise give up on the new page too early.
  clearTimeout(studio.previewLoadTimeout);
  studio.frame.clear();
  Object.assign(studio, withoutEditor, { previewToken, previewState: "loading" } satisfies Partial<Studio>);
  return previewToken;
}

function showPage(studio: Studio, page: StudioPage): void {
  studio.frame.show(page.htmlStudioEditablePreviewDocument(studio.previewToken));
  studio.previewLoadTimeout = setTimeout(() => giveUpWaiting(studio), HTML_STUDIO_PREVIEW_TIMEOUT_MS * studio.patience);
}

export function previewLoaded(studio: Studio): void {
  // A frame may report a load after the wait was given up, and that must not turn an error into a
  // ready page.
  if (studio.previewState !== "loading") return;
  clearTimeout(studio.previewLoadTimeout);
  studio.previewState = "ready";
  // The document was made from the page as it was read, so edits from memory or storage have to be
  // put in again.
  if (studio.hasUnsavedChanges) showEdits(studio);
  studio.say();
}

export function previewLeft(studio: Studio, cause: LeaveCause): void {
  // A page that leaves again without a new edit since the last loss would do so forever, so it
  // isn't loaded a second time. The edits survive the failure and can still be saved.
  const { editsAtLoss, edits } = studio;
  studio.editsAtLoss = edits.last;
  if (studio.hasUnsavedChanges && edits.last !== editsAtLoss) reloadPreview(studio);
  else fail(studio, cause === "crashed" ? "pageCrashed" : "pageLeft");
}

function giveUpWaiting(studio: Studio): void {
  // Removing the frame ends a script that never returns.
  studio.frame.clear();
  fail(studio, "loadTimedOut");
}

function fail(studio: Studio, text: TextKey, reason?: string): void {
  clearTimeout(studio.previewLoadTimeout);
  Object.assign(studio, withoutEditor, { previewState: "error" } satisfies Partial<Studio>);
  studio.say(text, reason);
}
