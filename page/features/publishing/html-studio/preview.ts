import { isHtmlArtifactPath } from "../../../../shared/publishing/publish-source.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import type { LeaveCause } from "../../../preview-frame/sandboxed-frame.ts";
import { readStudioPage } from "./editor/preview-document.ts";
import type { Studio } from "./studio.ts";
import type { TextKey } from "./texts.ts";

export const HTML_STUDIO_PREVIEW_TIMEOUT_MS = 15_000;
const usualLength = 20_000_000;
const usualTexts = 10_000;

const withoutEditor = {
  editorReady: false,
  imageCount: 0,
  editableTextCount: 0,
  editing: false,
  selectedImageId: "",
  contextPoint: null,
  isRedrawn: false,
  hasUnsavedChanges: false,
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
    const isShown = path === studio.activeSourcePath || path === studio.editSourcePath;
    studio.say(isShown ? undefined : "saveFirst");
    return isShown;
  }
  studio.activeSourcePath = path;
  studio.editSourcePath = path;
  studio.isWarned = false;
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

/** Drops whatever was edited in the preview before. */
export async function loadPreview(studio: Studio): Promise<void> {
  const token = crypto.randomUUID();
  clearTimeout(studio.previewLoadTimeout);
  studio.frame.clear();
  Object.assign(studio, withoutEditor, { previewToken: token, previewState: "loading" } satisfies Partial<Studio>);
  studio.say();

  let failure: TextKey = "readFailed";
  try {
    const { html, baseAddress, pathInSite, project } = await studio.api.readHtmlStudioPreview({
      sourceHtmlPath: studio.activeSourcePath,
    });
    if (token !== studio.previewToken) return;
    failure = "loadFailed";
    // A checkout serves the scheme under another address, and `<base>` needs the one that the browser really asks for.
    const { url } = await fetch(baseAddress);
    const page = readStudioPage(html, url, pathInSite);
    const isRedrawn = await page.drawsItself();
    if (token !== studio.previewToken) return;
    Object.assign(studio, { page, project, isRedrawn } satisfies Partial<Studio>);
    studio.patience = Math.max(1, html.length / usualLength, page.numbered.texts.length / usualTexts);
    studio.frame.show(page.htmlStudioEditablePreviewDocument(token));
    studio.previewLoadTimeout = setTimeout(
      () => giveUpWaiting(studio),
      HTML_STUDIO_PREVIEW_TIMEOUT_MS * studio.patience,
    );
  } catch (error) {
    if (token === studio.previewToken) fail(studio, failure, errorReason(error));
  }
}

export function previewLoaded(studio: Studio): void {
  if (studio.previewState !== "loading") return;
  clearTimeout(studio.previewLoadTimeout);
  studio.previewState = "ready";
  studio.say();
}

export function previewLeft(studio: Studio, cause: LeaveCause): void {
  fail(studio, cause === "crashed" ? "pageCrashed" : "pageLeft");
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
