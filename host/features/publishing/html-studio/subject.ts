/*
 * Joins the studio to the host: its operations, its initial state, the handler for its address
 * prefix and the answers to the bridge's calls. Most answers pass straight to a host method. Those
 * for finding, reading and preparing a page add a decision or a second step of their own.
 */
import { htmlStudioMembers } from "../../../../bridge/channels/html-studio.ts";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { desktopOf } from "../../../host-desktop.ts";
import type { Subject } from "../../../subject.ts";
import * as pages from "../site/shown-page.ts";
import { type EditedPage, isContinued } from "./documents.ts";
import { openEditableCopy } from "./open-copy.ts";
import * as operations from "./operations.ts";
import { type ServedSite, servedPrefix, serveHtmlStudioFile } from "./served-site.ts";

/**
 * All three are null until the first preview, which sets them together; a save replaces only
 * `htmlStudioEdited`.
 */
export interface HtmlStudioState {
  /** Of the page that was read last; no other is served. */
  htmlStudioSite: ServedSite | null;
  /** The file whose text the page's editor began with or was last saved to. */
  htmlStudioEdited: EditedPage | null;
  /** What has built the page that was read last. */
  htmlStudioProject: HtmlStudioProject | null;
}

/**
 * If both modules export the same name, the one from `pages` wins.
 */
const allOperations = { ...operations, ...pages };

export const htmlStudio: Subject<HtmlStudioState, typeof allOperations> = {
  operations: allOperations,
  createState: () => ({ htmlStudioSite: null, htmlStudioEdited: null, htmlStudioProject: null }),
  serve: { [servedPrefix]: serveHtmlStudioFile },
  answer: (door, host) =>
    door.answer(htmlStudioMembers, {
      pickHtmlStudioSource: () => host.pickHtmlStudioSource(),
      async findLatestHtmlVersion({ sourceHtmlPath }) {
        const path = host.shownPageOf(sourceHtmlPath);
        // Checked for the page that will be shown, which may differ from the one asked about.
        return { path, needsSite: Boolean(host.builtSiteOf(path) ?? host.unbuiltProjectOf(path)) };
      },
      async readHtmlStudioPreview(request) {
        // A page whose project is still unbuilt returns before the preview is read, so the host's
        // state stays that of the page read before.
        const unbuilt = host.unbuiltProjectOf(request.sourceHtmlPath);
        return unbuilt ? { unbuilt } : host.readHtmlStudioPreview(request);
      },
      isHtmlStudioPageCurrent: ({ sourceHtmlPath }) => isContinued(sourceHtmlPath, host.htmlStudioEdited),
      saveHtmlStudioEdit: (request) => host.saveHtmlStudioEdit(request),
      changeHtmlStudioProject: (request) => host.changeHtmlStudioProject(request),
      buildHtmlStudioPage: (request) => host.buildHtmlStudioPage(request),
      // Stops runs of the kind "page", under which project changes run as well as builds.
      stopHtmlStudioBuild: async () => host.stopPublishing("page"),
      // If preparing throws, nothing is opened; a failed opening still returns the prepared paths.
      prepareHtmlStudio: async (request) => openEditableCopy(desktopOf(host), await host.prepareHtmlStudio(request)),
    }),
};
