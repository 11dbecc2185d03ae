import { type DocumentationPageKey, isDocumentationPage } from "../../../shared/window/documentation-pages.ts";

/** Takes the click on any element whose `data-documentation-page` names a page, before any handler below the document. */
export function routeDocumentationLinks(openPage: (page: DocumentationPageKey, opener: HTMLElement) => void): void {
  function handleClick(event: MouseEvent): void {
    const opener =
      event.target instanceof Element ? event.target.closest<HTMLElement>("[data-documentation-page]") : null;
    const page = opener?.dataset.documentationPage;
    if (!opener || !isDocumentationPage(page)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    openPage(page, opener);
  }
  document.addEventListener("click", handleClick, { capture: true });
}
