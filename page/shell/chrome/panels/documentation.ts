import gateway from "../../../../resources/gateway.json" with { type: "json" };
import { showToast } from "../../notices.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";

/** Opens a page of the documentation; `opener` gets the focus back. The price list, where there is one, opens in the browser. */
export async function openPage(page: string, opener: HTMLElement): Promise<void> {
  if (page !== "vidora" || !gateway.priceListAddress) return neighbours.openDocumentationPage(page, opener);
  const isOpen = await corvantaApi.openExternalUrl(gateway.priceListAddress).catch(() => false);
  if (!isOpen) showToast(t("documentation.failed"), "danger");
}
