/*
 * Sorts a text about the running work into one kind of work, and settles on one kind when two
 * sources disagree. An ordered table pairs each kind with a test, and detection takes the first
 * row that hits, so a row's place matters as much as its phrases, and a kind may have several
 * rows. The second step weighs two kinds already found, one for the runtime phase and one for the
 * active item. Nothing is kept between calls.
 */
import {
  isPublishingPhase,
  isRepairPhase,
  websiteBuildOutcomes,
  websitePhases,
  websiteSteps,
} from "../../../../shared/website-cloner/website-phases.ts";
import { mentions } from "./phrases.ts";

/** The kind of work that a turn does. */
export type WorkProfile =
  | "website"
  | "deck"
  | "deploy"
  | "model"
  | "image"
  | "media"
  | "game"
  | "project"
  | "web"
  | "data"
  | "command"
  | "generic";

/** The first row that matches decides. */
const profiles: readonly [WorkProfile, (text: string) => boolean][] = [
  [
    "website",
    mentions(
      /website[-\s]?cloner/i,
      "clone website",
      "target evidence",
      "browser render",
      "rendered website evidence",
      "component spec generation",
      "asset inventory",
      "static fetch evidence",
      "复刻网站",
      "网站复刻",
      /目标站.*取证/,
      /浏览器.*取证/,
      ...Object.values(websiteSteps),
      ...Object.values(websiteBuildOutcomes),
      websitePhases.buildPassed,
    ),
  ],
  ["website", isRepairPhase],
  ["deck", mentions(/ppt\s*corvanta/i, /html\s*deck/i, /deck\s*(?:route|file)/i, "演示文稿", "幻灯片")],
  ["deploy", isPublishingPhase],
  ["deploy", mentions(/(?:部署|发布)到\s*cloudflare/i)],
  ["model", mentions("voxelle", "splat", /\.ply\b/i, /3d\s*(?:model|模型)/i, "gaussian", "sharp", /生成\s*3d/i)],
  // The phases of a studio's order.
  ["media", mentions(/^(?:视频)?正在(?:排队|生成)(?:视频)?$/)],
  [
    "image",
    mentions(
      "image_gen",
      "image generation",
      "generating image",
      "sprite",
      "game-ui",
      "生成图片",
      "改图",
      "精灵图",
      "素材生成",
    ),
  ],
  [
    "game",
    mentions(
      "game-live-demo",
      /game\s*(?:(?:live\s*)?demo|prototype|gdd|design\s*document)/i,
      /playable\s*(?:demo|prototype)/i,
      /browser[-\s]?playable/i,
      /(?:browser|web|vite)\s*game/i,
      /gameplay\s*(?:prototype|demo|loop)/i,
      /core[-\s]?loop\s*(?:demo|prototype)/i,
      "playtest",
      /canvas\s*(?:game|prototype|demo)/i,
      /游戏\s*live\s*demo/i,
      "网页游戏",
      "浏览器游戏",
      "可试玩",
      "试玩原型",
      "玩法原型",
      "游戏原型",
      "核心玩法",
      "核心循环",
      "玩法循环",
      "玩法验证",
      "试玩验证",
      /游戏\s*gdd/i,
      "策划案",
      "game-gdd",
    ),
  ],
  [
    "project",
    mentions(
      "react",
      "vite",
      "package.json",
      /src[/\\]app/i,
      /npm\s+run\s+build/i,
      /(?:front-?end|node)\s*project/i,
      /node\s*\/\s*react/i,
      /build\s*output/i,
      /dist\b/i,
      "前端项目",
      "项目文件",
      "可构建入口",
      "组件",
      "本地项目",
      "项目目录",
    ),
  ],
  [
    "web",
    mentions(
      /(?:search|read)[-_ ]?web/i,
      /fetch[-_ ]?url/i,
      /web\s*search/i,
      "searching the web",
      "fetching explicit url",
      /fetch\s+page/i,
      /citable\s+sources/i,
      /联网(?!游戏|玩法|demo|演示)/i,
      "网络搜索",
      /网页(?:搜索|抓取|取证)/,
      "搜索网页",
      "抓取网页",
    ),
  ],
  ["data", mentions("pandas", "csv", "xlsx", "excel", "spreadsheet", "数据", "统计", "聚合", "dashboard", "榜单")],
  ["command", mentions("run_command", "python", "powershell", "shell", "命令", "脚本", "写入文件", "write_file")],
];

/**
 * The order of the rows settles a text that fits several: "vite game" has phrases in both the game
 * row and the project row, and of these two the game row stands first and wins. The flag
 * commandLike counts only when no row matches; it turns the fallback from "generic" into
 * "command".
 */
export function detectProfile(text: string, commandLike = false): WorkProfile {
  return profiles.find(([, matches]) => matches(text))?.[0] ?? (commandLike ? "command" : "generic");
}

/** Joins what the runtime phase and what the active item tell of the work. */
export function chooseProfile(phase: WorkProfile, item: WorkProfile): WorkProfile {
  // A deck or a website wins from either side, and the deck is tried first: phase "website" with
  // item "deck" gives "deck".
  for (const special of ["deck", "website"] as const) if (phase === special || item === special) return special;
  const serves = phase === "web" || phase === "command";
  // Searching or running commands can be a step within a larger job, so here the item overrules
  // the phase. Phase "web" with item "game" gives "game", while "web" with "data" stays "web".
  if (serves && (item === "game" || item === "project")) return item;
  // From here on only a generic phase gives way: "deploy" with item "game" stays "deploy".
  return phase === "generic" ? item : phase;
}
