// The social platforms have one plugin each, and one workbench together.
import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { SOCIAL_SOURCE_PLUGIN_ID } from "../../../shared/skills/apps-not-included.ts";

/**
 * Not translated: the folded entry carries this name in either language, as its description does.
 */
export const SOCIAL_SOURCE_WORKBENCH_NAME = "媒体情报站";
/**
 * Membership goes by these ids alone. A further platform joins the shared entry by being added
 * here.
 */
export const SOCIAL_SOURCE_PLUGIN_IDS: ReadonlySet<string> = new Set([
  "plugin-x-corvanta",
  "plugin-youtube-searcher",
  "plugin-xhs-corvanta",
  "plugin-bili-corvanta",
]);

/** Returns the plugins with the social platforms folded into one entry, which comes first. */
export function socialSourcePluginCatalog(plugins: readonly PluginEntry[]): PluginEntry[] {
  const members = plugins.filter(({ id }) => SOCIAL_SOURCE_PLUGIN_IDS.has(id));
  // The platforms' own entries drop out of the list. openCapabilityHubPlugin searches the folded
  // list, so it finds the shared entry but not a single platform by its id.
  const others = plugins.filter(({ id }) => !SOCIAL_SOURCE_PLUGIN_IDS.has(id));
  // Without any platform there is no shared entry. The check also matters for the health below,
  // since every returns true for an empty list.
  return members.length > 0 ? [socialSourceCatalogPlugin(members), ...others] : others;
}

/**
 * Sums up the platforms in one record. One enabled platform is enough to enable the entry, but a
 * single one that isn't healthy makes it degraded, even if that platform is disabled. Restart
 * counts are added, so 1, 0 and 2 give 3. The health check time is the first non-empty one in the
 * order of the list, which need not be the latest, or an empty string if there is none.
 */
function socialSourceCatalogPlugin(members: readonly PluginEntry[]): PluginEntry {
  return {
    id: SOCIAL_SOURCE_PLUGIN_ID,
    name: SOCIAL_SOURCE_WORKBENCH_NAME,
    description: "统一搜索 X、YouTube、小红书和 B 站的公开内容。",
    version: "built-in",
    status: members.some(({ status }) => status === "enabled") ? "enabled" : "disabled",
    source: "built-in",
    capabilities: ["关键词搜索", "详情读取"],
    runtimeHealth: members.every(({ runtimeHealth }) => runtimeHealth === "healthy") ? "healthy" : "degraded",
    lastHealthCheckAt: members.find(({ lastHealthCheckAt }) => lastHealthCheckAt)?.lastHealthCheckAt ?? "",
    restartCount: members.reduce((sum, { restartCount }) => sum + restartCount, 0),
  };
}
