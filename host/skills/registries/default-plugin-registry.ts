/*
 * Holds the table of built-in plugins and turns it into registry entries, either fresh or merged
 * with a stored registry. A merge first builds the defaults, then drops withdrawn ids, moves a
 * renamed plugin to its present id, and lays the stored state over the shipped entries. Texts and
 * versions thus follow the release, while switches and health survive from storage.
 */
import { isRecord } from "../../../shared/rules.ts";
import type { PluginEntry, PluginRegistry } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";

type Row = [id: string, name: string, description: string, capabilities: string[]];

const gameUiPanel = "plugin-game-ui-panel";

const rows: Row[] = [
  [
    "plugin-prompt-corvanta",
    "Corvanta-Vidora",
    "用文字和参考图创作图片、视频与短剧。",
    ["图片生成", "视频生成", "短剧"],
  ],
  [gameUiPanel, "Game-UI-Panel", "生成游戏界面与素材。", ["界面素材", "风格统一"]],
  ["plugin-html-studio", "HTML Studio", "预览并编辑生成的网页。", ["网页预览", "可视化编辑"]],
  ["plugin-doz-ariz", "DOZ Ariz", "把资料整理成私人知识库。", ["资料收录", "知识问答"]],
  ["plugin-meeting-assistant", "Meeting Corvanta", "记录会议并整理纪要。", ["会议转写", "纪要整理"]],
  ["plugin-bili-corvanta", "Bili Corvanta", "查找视频平台上的公开内容。", ["关键词搜索", "详情读取"]],
  ["plugin-xhs-corvanta", "XHS Corvanta", "查找图文社区里的公开内容。", ["关键词搜索", "详情读取"]],
  ["plugin-youtube-searcher", "Youtube Corvanta", "查找海外视频平台上的公开内容。", ["关键词搜索", "详情读取"]],
  ["plugin-field-sales", "Agenda", "管理日程与外勤拜访。", ["日程管理", "拜访规划"]],
  ["plugin-phone-agent", "Phone Agent", "在手机上代为操作应用。", ["屏幕理解", "自动操作"]],
  ["plugin-cloudflare-delivery", "Cloudflare Delivery", "把网页发布到自己的云端账号。", ["网页发布", "站点管理"]],
  ["plugin-voxelle", "Voxelle", "把一张图片变成三维场景。", ["图片转三维"]],
];
const videoCorvanta: Row = [
  "plugin-video-corvanta",
  "Zede Razezu",
  "把一句话或一段对话做成动画短片。",
  ["镜头快剪", "本地渲染"],
];
const imageToUi: Row = ["plugin-image-to-ui", "Tessarin", "把界面图片还原成可编辑的界面。", ["图片转界面"]];

/** Plugins of earlier releases that are no more. */
const withdrawn = ["plugin-openspec-bridge", "plugin-local-marketplace", "plugin-sprite-animate"];

export function createDefaultPluginRegistry(withVideoCorvanta = false, withImageToUi = false): PluginRegistry {
  const now = nowIso();
  // The two optional plugins go after the fixed rows, so switching one on doesn't move the others.
  const offered = [...rows, ...(withVideoCorvanta ? [videoCorvanta] : []), ...(withImageToUi ? [imageToUi] : [])];
  return {
    plugins: offered.map(([id, name, description, capabilities]) => ({
      id,
      name,
      description,
      version: "1.0.0",
      status: "enabled",
      source: "built-in",
      capabilities: [...capabilities],
      runtimeHealth: "healthy",
      lastHealthCheckAt: now,
      restartCount: 0,
    })),
    lastUpdatedAt: now,
  };
}

/** The stored registry with the plugins of this release: what the user set stays, and so do plugins they added. */
export function mergeDefaultPluginRegistry(
  stored: unknown,
  withVideoCorvanta = false,
  withImageToUi = false,
): PluginRegistry {
  const defaults = createDefaultPluginRegistry(withVideoCorvanta, withImageToUi);
  const registry = isRecord(stored) ? (stored as Partial<PluginRegistry>) : {};
  const entries = Array.isArray(registry.plugins) ? registry.plugins.filter(isRecord) : [];
  // Storage that is no record, has no plugin array or holds no usable entry counts as a first
  // start and gives the plain defaults.
  if (entries.length === 0) return defaults;

  // The rename has to come before the map by id is built, or the settings stored under the old id
  // would find no default to attach to.
  const known = entries.filter(({ id }) => !withdrawn.includes(id)).map((entry) => underPresentId(entry, defaults));
  // Where two entries end up with one id, the later one in the stored list wins.
  const byId = new Map(known.map((entry) => [entry.id, entry]));
  const isDefault = (entry: PluginEntry) => defaults.plugins.some(({ id }) => id === entry.id);
  // Defaults keep their shipped order and local plugins follow. A stored entry that is neither a
  // present default nor local is dropped, such as a built-in one whose option is now off.
  const plugins = [
    ...defaults.plugins.map((own) => {
      const { id, name, description, version, source, capabilities } = own;
      // The three layers depend on their order: default values, then the stored entry, then the
      // release's own fields again. A stored status "disabled" stays, but a stored version "0.9.0"
      // gives way to "1.0.0". Without a stored entry the spread adds nothing.
      return { ...own, ...byId.get(id), id, name, description, version, source, capabilities };
    }),
    ...known.filter((entry) => entry.source === "local" && !isDefault(entry)),
  ];
  return {
    ...registry,
    plugins: plugins.map((entry) => ({ ...entry, capabilities: listOf(entry.capabilities) })),
    lastUpdatedAt: registry.lastUpdatedAt || defaults.lastUpdatedAt,
  };
}

/** The panel for game interfaces was known under another name. */
function underPresentId(entry: PluginEntry, defaults: PluginRegistry): PluginEntry {
  // Old name and description are left out of what is kept, so the present ones show through;
  // status and other stored fields still win over the default's.
  if (entry.id !== "plugin-figma") return entry;
  const { name: _, description: __, ...kept } = entry;
  const present = defaults.plugins.find(({ id }) => id === gameUiPanel) ?? entry;
  return { ...present, ...kept, id: gameUiPanel };
}

function listOf(capabilities: unknown): string[] {
  return Array.isArray(capabilities) ? capabilities : [];
}
