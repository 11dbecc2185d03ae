import { showToast } from "../../notices.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";

/** Documentation that other sites publish and the browser shows. Whoever ships the application names the address. */
export const outsidePages: Record<string, string> = { vidora: "" };

/** Opens a page of the documentation; `opener` gets the focus back. */
export async function openPage(page: string, opener: HTMLElement): Promise<void> {
  const address = outsidePages[page];
  if (address === undefined) return neighbours.openDocumentationPage(page, opener);
  const isOpen = await corvantaApi.openExternalUrl(address).catch(() => false);
  if (!isOpen) showToast(t("documentation.failed"), "danger");
}
