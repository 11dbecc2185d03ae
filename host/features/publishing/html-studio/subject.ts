import { htmlStudioMembers } from "../../../../bridge/channels/html-studio.ts";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { desktopOf } from "../../../host-desktop.ts";
import type { Subject } from "../../../subject.ts";
import { type EditedPage, isContinued } from "./documents.ts";
import { latestVersionOf } from "./edited-copy.ts";
import { openEditableCopy } from "./open-copy.ts";
import * as operations from "./operations.ts";
import { type ServedFolder, servedPrefix, serveHtmlStudioFile } from "./served-folder.ts";

export interface HtmlStudioState {
  /** The folder of the page that was read last; no other is served. */
  htmlStudioFolder: ServedFolder | null;
  /** The file whose text the page's editor began with or was last saved to. */
  htmlStudioEdited: EditedPage | null;
  /** What has built the page that was read last. */
  htmlStudioProject: HtmlStudioProject | null;
}

export const htmlStudio: Subject<HtmlStudioState, typeof operations> = {
  operations,
  createState: () => ({ htmlStudioFolder: null, htmlStudioEdited: null, htmlStudioProject: null }),
  serve: { [servedPrefix]: serveHtmlStudioFile },
  answer: (door, host) =>
    door.answer(htmlStudioMembers, {
      pickHtmlStudioSource: () => host.pickHtmlStudioSource(),
      findLatestHtmlVersion: async ({ sourceHtmlPath }) => latestVersionOf(sourceHtmlPath),
      readHtmlStudioPreview: (request) => host.readHtmlStudioPreview(request),
      isHtmlStudioPageCurrent: ({ sourceHtmlPath }) => isContinued(sourceHtmlPath, host.htmlStudioEdited),
      saveHtmlStudioEdit: (request) => host.saveHtmlStudioEdit(request),
      changeHtmlStudioProject: (request) => host.changeHtmlStudioProject(request),
      stopHtmlStudioBuild: async () => host.stopPublishing("page"),
      prepareHtmlStudio: async (request) => openEditableCopy(desktopOf(host), await host.prepareHtmlStudio(request)),
    }),
};
