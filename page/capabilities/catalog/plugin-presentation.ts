// How the page names, marks and orders the apps.

import type { TemplateResult } from "lit-html";
import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { words } from "../../../shared/text/words.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { catalogMark, type Tint } from "../drawings/mark.ts";

/** The connectors present this one. */
export const CLOUDFLARE_AUTH_PLUGIN_ID = "plugin-cloudflare-delivery";

/**
 * The position in this list is the rank, so moving an id moves its app in the catalog.
 */
const priority: readonly string[] = words(`
  plugin-doz-ariz plugin-prompt-corvanta plugin-image-to-ui plugin-meeting-assistant plugin-social-media-source
  plugin-phone-agent plugin-video-corvanta plugin-game-ui-panel plugin-field-sales plugin-html-studio
`);

/**
 * The glyph is the icon's name without the "ti-" that pluginCatalogIcon puts in front. The third
 * entry may be missing, and then the plugin's own name is shown in Chinese as well.
 */
const presentations: Readonly<Record<string, [glyph: string, tint: Tint, listName?: string]>> = {
  "plugin-social-media-source": ["radar-2", "coral", "Social Media Crawler 媒体情报站"],
  "plugin-prompt-corvanta": ["palette", "violet", "Corvanta-Vidora 创作平台"],
  "plugin-image-to-ui": ["layout-collage", "sky", "Tessarin 万象UI生成器"],
  "plugin-video-corvanta": ["movie", "coral", "Zede Razezu 镜头快剪"],
  "plugin-game-ui-panel": ["device-gamepad-2", "violet", "Game-UI-Panel 游戏素材生成"],
  "plugin-field-sales": ["calendar-event", "mint", "Agenda 日程助手"],
  "plugin-html-studio": ["browser", "sky", "HTML Studio 编辑器"],
  "plugin-sprite-animate": ["ghost-2", "lime", "Revuro Revazer 精灵动画生成器"],
  "plugin-doz-ariz": ["books", "sky", "DOZ Ariz 私人知识库"],
  "plugin-meeting-assistant": ["microphone", "amber", "Meeting Corvanta 会议助手"],
  "plugin-bili-corvanta": ["device-tv", "sky", "Bili Corvanta B站工作台"],
  "plugin-xhs-corvanta": ["notebook", "coral", "XHS Corvanta XHS工作台"],
  "plugin-x-corvanta": ["message-2", "violet", "X Corvanta X工作台"],
  "plugin-youtube-searcher": ["player-play", "coral", "Youtube Corvanta 油管工作台"],
  "plugin-phone-agent": ["device-mobile", "lime"],
  "plugin-voxelle": ["cube", "amber"],
  [CLOUDFLARE_AUTH_PLUGIN_ID]: ["cloud-upload", "amber"],
};

/** Apps without a rank follow the others, in their own order. */
export function prioritizePluginCatalog(plugins: readonly PluginEntry[]): PluginEntry[] {
  // The ten listed ids get the ranks 0 to 9, and any other id gets 10, the length of the list.
  // "plugin-prompt-corvanta" thus has rank 1, while "plugin-voxelle" and "plugin-sprite-animate"
  // share rank 10.
  const rank = ({ id }: PluginEntry) => (priority.includes(id) ? priority.indexOf(id) : priority.length);
  // Sorting is stable, which keeps plugins of equal rank in the order they came in. toSorted
  // returns a new array, so the caller's list is not reordered.
  return plugins.toSorted((left, right) => rank(left) - rank(right));
}

/** The long names add a Chinese gloss to the product's name. */
export const displayPluginListName = ({ id, name }: PluginEntry): string =>
  (currentLanguage() === "zh-CN" && presentations[id]?.[2]) || name;

export function pluginCatalogIcon(pluginId: string): TemplateResult {
  // A plugin without a presentation gets the puzzle glyph in sky, so a newly added plugin can be
  // drawn before it has an entry above.
  const [glyph, tint] = presentations[pluginId] ?? ["puzzle", "sky"];
  return catalogMark(`ti ti-${glyph}`, tint);
}
