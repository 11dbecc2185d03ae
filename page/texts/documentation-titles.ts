/*
 * Gives a documentation page's title in the language current at the call.
 */
import { type DocumentationPageKey, documentationTitle as titleIn } from "../../shared/window/documentation-pages.ts";
import { currentLanguage } from "./texts.ts";

export const documentationTitle = (page: DocumentationPageKey): string => titleIn(page, currentLanguage());
