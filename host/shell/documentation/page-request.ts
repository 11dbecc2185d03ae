/*
 * Connects the documentation pages to the window: the shipped pages are served under their own
 * origin, and the page's request for a document is answered by the loading service. The language
 * is passed as a function, so that a later change of language takes effect without a new set-up.
 */
import { join } from "node:path";
import { documentationMembers } from "../../../bridge/channels/documentation.ts";
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { DOCUMENTATION_ORIGIN, SHIPPED_DOCUMENTATION_ORIGIN } from "../../../shared/window/documentation-pages.ts";
import { failWith, type RequestDoor } from "../../core/request-door.ts";
import { createDocumentationService } from "./load-page.ts";
import { createShippedDocumentation } from "./shipped-pages.ts";

/** Unless the settings name a documentation site, the frame and the check before it both get the pages that ship. */
export function answerDocumentationRequests(
  door: RequestDoor,
  { application, schemes }: DesktopRuntime,
  language: () => Language,
): void {
  const shipped = createShippedDocumentation(join(application.folders.resources, "documentation"), language);
  schemes.serveOrigin(SHIPPED_DOCUMENTATION_ORIGIN, ({ url }) => shipped(url));
  // If both origins are the same, the check calls the shipped pages directly and needs no network;
  // otherwise it uses fetch.
  const { load } = createDocumentationService({
    fetchImpl: DOCUMENTATION_ORIGIN === SHIPPED_DOCUMENTATION_ORIGIN ? shipped : fetch,
  });
  door.answer(documentationMembers, { getDocumentationPage: load }, failWith("Untrusted documentation request"));
}
