import type {
  HtmlPageVersion,
  HtmlStudioPreparation,
  HtmlStudioPreview,
  HtmlStudioSavedEdit,
  HtmlStudioSourceRequest,
  UnbuiltHtmlPage,
} from "../../shared/publishing/html-studio.ts";
import type { HtmlStudioChanges, HtmlStudioRebuild } from "../../shared/publishing/source-changes.ts";
import { request } from "../members.ts";

export const htmlStudioMembers = {
  /** Resolves to null if the user cancels. */
  pickHtmlStudioSource: request<[], string | null>("html-studio:pick-source"),
  /** Resolves to what the user sees of the page: what its project has built of it, or a newer edited copy. */
  findLatestHtmlVersion: request<[request: HtmlStudioSourceRequest], HtmlPageVersion>(
    "html-studio:find-latest-version",
  ),
  readHtmlStudioPreview: request<[request: HtmlStudioSourceRequest], HtmlStudioPreview | UnbuiltHtmlPage>(
    "html-studio:read-preview",
  ),
  /** False once another program has changed the page that was read or saved last. */
  isHtmlStudioPageCurrent: request<[request: HtmlStudioSourceRequest], boolean>("html-studio:is-page-current"),
  saveHtmlStudioEdit: request<[request: HtmlStudioSourceRequest & { html: string }], HtmlStudioSavedEdit>(
    "html-studio:save-edit",
  ),
  /** For a page that a project has built: changes its source and builds it again. */
  changeHtmlStudioProject: request<[request: HtmlStudioChanges], HtmlStudioRebuild>("html-studio:change-project"),
  /** For a page that its project hasn't built yet. Resolves to the built one. */
  buildHtmlStudioPage: request<[request: HtmlStudioSourceRequest], string>("html-studio:build-page"),
  stopHtmlStudioBuild: request<[], void>("html-studio:stop-build"),
  /** Writes a copy that can be edited in the user's browser, and opens it there. */
  prepareHtmlStudio: request<[request: HtmlStudioSourceRequest & { workspacePath?: string }], HtmlStudioPreparation>(
    "html-studio:prepare",
  ),
};
