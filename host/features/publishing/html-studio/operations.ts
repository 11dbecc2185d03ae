/*
 * Carries out what the studio can do with a page: pick it, preview it, save an edit, change or
 * build its project, and prepare an editable session. A preview records on the host which site is
 * served, which file is edited and which project built it. Saving and project changes rely on that
 * record, so a preview has to come first for a project change. Both kinds of build run as a "page"
 * publishing run and wait for their project's turn, under one abort signal.
 */
import { basename } from "node:path";
import type {
  HtmlStudioPreparation,
  HtmlStudioPreview,
  HtmlStudioSavedEdit,
  HtmlStudioSourceRequest,
} from "../../../../shared/publishing/html-studio.ts";
import { HtmlStudioChanges, type HtmlStudioRebuild } from "../../../../shared/publishing/source-changes.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { contentDigest, statIfPresent } from "../../knowledge/vault/vault-files.ts";
import { outputDirectoryOf, runNodeProjectBuild } from "../pages/node-project.ts";
import { inTurnOfProject, whilePublishing } from "../runs.ts";
import { filesOfPage } from "../site/page-site.ts";
import { noteRun } from "../unfinished/run-notes.ts";
import { WRANGLER_DEPLOY_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { changeProject, failedBuildOutput, projectOfPage } from "./built-project.ts";
import { readHtmlStudioPreviewDocument, saveHtmlStudioEditDocument } from "./documents.ts";
import { newAddress, type ServedSite } from "./served-site.ts";
import { prepareHtmlStudioSession } from "./session.ts";
import { acceptedSourcePath } from "./source-rule.ts";

const pickerTexts = {
  "zh-CN": { title: "选择 HTML 文件", buttonLabel: "选择", filter: "HTML 文件" },
  "en-US": { title: "Select HTML file", buttonLabel: "Select", filter: "HTML files" },
};

export async function pickHtmlStudioSource(host: CorvantaBackendHost): Promise<string | null> {
  const { filter, ...texts } = pickerTexts[host.preferences.language];
  const [path] = await desktopOf(host).chooseFiles({
    ...texts,
    filters: [{ name: filter, extensions: ["html", "htm"] }],
  });
  // An empty choice leaves `path` undefined, which becomes null for the caller.
  return path ?? null;
}

export async function readHtmlStudioPreview(
  host: CorvantaBackendHost,
  request: HtmlStudioSourceRequest,
): Promise<HtmlStudioPreview> {
  const path = acceptedSourcePath(request?.sourceHtmlPath);
  // Before the read, so that of two overlapping requests the later one is served.
  const project = projectOfPage(path);
  const served: ServedSite = { baseAddress: newAddress(), site: null };
  host.htmlStudioSite = served;
  // The time is taken before the text is read, so a write that happens during the read later
  // counts as a change. The digest is filled in on this same object, so an overlapping later
  // request, which puts its own object on the host, isn't overwritten by an earlier one that
  // finishes after it.
  const edited = { path, digest: "", writtenAt: writtenAt(path) };
  host.htmlStudioEdited = edited;
  host.htmlStudioProject = project;
  const document = await readHtmlStudioPreviewDocument(host, path);
  edited.digest = contentDigest(document.html);
  // The host already holds this object, so files are served from here on; until then `site` is
  // null and requests get a 404.
  served.site = await filesOfPage(host, path);
  // Drops the file name and the slash before it: "blog/post/index.html" gives "blog/post", and
  // "index.html" gives an empty string.
  const pathInSite = served.site.page.replace(/\/?[^/]*$/, "");
  return { ...document, digest: edited.digest, baseAddress: served.baseAddress, pathInSite, project };
}

export async function saveHtmlStudioEdit(
  host: CorvantaBackendHost,
  request: HtmlStudioSourceRequest & { html: string },
): Promise<HtmlStudioSavedEdit> {
  const saved = await saveHtmlStudioEditDocument(request?.sourceHtmlPath, request?.html, host.htmlStudioEdited);
  const { sourceHtmlPath, editableHtmlPath: path } = saved;
  // Compares the source's time with the one remembered at the preview or the last save: 2000
  // against 1000 means changed. With nothing remembered, Infinity makes the answer false.
  const isOriginalChanged = writtenAt(sourceHtmlPath) > (host.htmlStudioEdited?.writtenAt ?? Infinity);
  const digest = contentDigest(request.html);
  // From now on the saved file is the edited one, so the next save and `isHtmlStudioPageCurrent`
  // are measured against it.
  host.htmlStudioEdited = { path, digest, writtenAt: writtenAt(path) };
  // Spreading `false` adds nothing, so `isOriginalChanged` is present only when it is true.
  return { status: "saved", ...saved, digest, ...(isOriginalChanged && { isOriginalChanged }) };
}

/**
 * A missing file counts as time 0, so it never looks newer than a remembered one.
 */
const writtenAt = (path: string): number => statIfPresent(path)?.mtimeMs ?? 0;

export async function changeHtmlStudioProject(
  host: CorvantaBackendHost,
  request: HtmlStudioChanges,
): Promise<HtmlStudioRebuild> {
  const changes = HtmlStudioChanges.parse(request);
  const { sourceHtmlPath } = changes;
  // Both are taken before waiting for the project's turn, so a preview of another page in the
  // meantime doesn't switch the project that is changed.
  const { htmlStudioProject: project, htmlStudioEdited } = host;
  // The request must name the file remembered as edited, which after a save is the saved file.
  if (!project?.canRebuild || sourceHtmlPath !== htmlStudioEdited?.path)
    throw new Error(`No project has built this page: ${sourceHtmlPath}`);
  return whilePublishing(host, "page", (signal) =>
    inTurnOfProject(host, project.path, signal, () => changeProject(host, project, changes, signal)),
  );
}

export async function buildHtmlStudioPage(
  host: CorvantaBackendHost,
  request: HtmlStudioSourceRequest,
): Promise<string> {
  const page = acceptedSourcePath(request?.sourceHtmlPath);
  const project = host.unbuiltProjectOf(page)?.path;
  if (!project) throw new Error(`No project builds this page: ${page}`);
  async function build(signal: AbortSignal): Promise<string> {
    const note = noteRun(host, { kind: "page", name: basename(page) });
    const watch = { signal, keepIn: note.folder, noteTraces: note.add };
    // `finally` ends the note whether the build finishes or throws.
    const result = await runNodeProjectBuild(
      project!,
      outputDirectoryOf(project!),
      WRANGLER_DEPLOY_TIMEOUT_MS,
      watch,
    ).finally(note.end);
    const built = host.shownPageOf(page);
    // Exit code 0 isn't enough: if the shown page is still the source page itself, the build
    // produced nothing to show for it.
    if (result.code !== 0 || built === page) throw new Error(failedBuildOutput(result));
    return built;
  }
  return whilePublishing(host, "page", (signal) => inTurnOfProject(host, project, signal, () => build(signal)));
}

export async function prepareHtmlStudio(
  host: CorvantaBackendHost,
  request: HtmlStudioSourceRequest & { workspacePath?: string },
): Promise<HtmlStudioPreparation> {
  const sourceHtmlPath = acceptedSourcePath(request?.sourceHtmlPath);
  const named = typeof request.workspacePath === "string" ? request.workspacePath.trim() : "";
  // A blank or non-string workspace falls back to the active project's path, and an empty path
  // there to null.
  const paths = await prepareHtmlStudioSession(host, sourceHtmlPath, named || host.activeProject.path || null);
  return { status: "prepared", sourceHtmlPath, ...paths, opened: false, opener: "none", openError: null };
}
