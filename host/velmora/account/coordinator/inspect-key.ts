/*
 * Turns an API key into the catalogue and capabilities an account may be built from. One gateway
 * answer feeds both: its rows give the capabilities, its normalized form the catalogue, and the
 * language models are then cut to those found in both. A key left without a language, image or
 * video model ends in "no_usable_models".
 */
import type { VelmoraCapabilities } from "../../../../shared/account/account-records.ts";
import type { VelmoraCatalog } from "../../../../shared/account/model-catalog.ts";
import type { VelmoraSiteId } from "../../../../shared/account/sites.ts";
import { VelmoraAccessError } from "../../access/account-errors.ts";
import { velmoraCapabilities } from "../../access/capabilities.ts";
import { parseVelmoraModelRows } from "../../access/model-rows.ts";
import { selectableCatalogEntries } from "../../catalog/model-policy.ts";
import { normalizeVelmoraCatalog } from "../../catalog/normalize-catalog.ts";
import type { AccountConnection } from "./account-connection.ts";

export interface InspectedKey {
  catalog: VelmoraCatalog;
  capabilities: VelmoraCapabilities;
}

/** Asks the gateway what a key can use, and refuses one that is good for nothing here. */
export async function inspectKey(
  connection: AccountConnection,
  apiKey: string,
  siteId: VelmoraSiteId,
): Promise<InspectedKey> {
  const { inspectAccess, fetchModels } = connection.dependencies;
  const access = await inspectAccess?.(apiKey, siteId);
  // The rows are wrapped like a gateway answer, so both parsers below read one shape whichever
  // call supplied them.
  const answer = access ? { success: true, data: access.modelRows } : await fetchModels(apiKey, siteId);
  const rows = parseVelmoraModelRows(answer);
  if (rows.length === 0) throw new VelmoraAccessError("no_usable_models");

  const catalog = normalizeVelmoraCatalog(answer, connection.now());
  const capabilities = velmoraCapabilities(rows, siteId, access?.capabilities.checkedAt ?? catalog.fetchedAt);
  // The catalogue has them in lower case, the gateway as it likes.
  const languageModels = new Set(capabilities.llm.map((id) => id.toLowerCase()));
  // The ids come out in catalogue order and spelling, and they replace the gateway's own llm list
  // in the result.
  const llm = selectableCatalogEntries(catalog)
    .map(({ id }) => id)
    .filter((id) => languageModels.has(id));
  if (llm.length + capabilities.image.length + capabilities.video.length === 0) {
    throw new VelmoraAccessError("no_usable_models");
  }
  return { catalog, capabilities: { ...capabilities, llm } };
}
