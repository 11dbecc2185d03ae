/*
 * Ties the call that fetches a documentation page by its key to a `desktop:` channel.
 */
import type { DocumentationPageKey, DocumentationPageResult } from "../../shared/window/documentation-pages.ts";
import { request } from "../members.ts";

export const documentationMembers = {
  getDocumentationPage: request<[page: DocumentationPageKey], DocumentationPageResult>(
    "desktop:get-documentation-page",
  ),
};
