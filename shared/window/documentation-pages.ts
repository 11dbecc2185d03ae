/*
 * Lists the documentation pages and works out where each one is and what it is called. The origin
 * comes from the gateway settings or, failing that, is the one for the pages shipped with the
 * application. A page is known by its key in the list, and the type of the keys follows from the
 * list, so the lookups for title, address and plugin can't name a page that isn't there. A key
 * from outside has to pass isDocumentationPage first.
 */
import gateway from "../../resources/gateway.json" with { type: "json" };
import type { Language } from "../preferences/desktop-preferences.ts";

/** No server has this name: the host answers it with the pages that ship with the application. */
export const SHIPPED_DOCUMENTATION_ORIGIN = "https://documentation.corvanta.invalid";

/**
 * With || an empty origin in the settings counts as none; ?? would keep it and leave the addresses
 * without a host.
 */
export const DOCUMENTATION_ORIGIN = gateway.documentationOrigin || SHIPPED_DOCUMENTATION_ORIGIN;

export const DOCUMENTATION_FRAME_NAME = "corvanta-official-documentation";

/** What the frame tells its parent once it wears the window's theme. */
export const DOCUMENTATION_THEME_MESSAGE = "corvanta-documentation-theme-ready";

/** In the order of the panel's selector. */
export const DOCUMENTATION_PAGES = {
  overview: { path: "/overview.html", title: "快速上手", englishTitle: "Getting started" },
  threads: { path: "/threads.html", title: "对话与工作区", englishTitle: "Chats and workspaces" },
  permissions: { path: "/permissions.html", title: "审批与安全", englishTitle: "Approvals and security" },
  models: { path: "/models.html", title: "模型与账户", englishTitle: "Models and account" },
  skills: { path: "/skills.html", title: "技能与专家", englishTitle: "Skills and experts" },
  knowledge: { path: "/knowledge.html", title: "知识库", englishTitle: "Knowledge base" },
  htmlStudio: { path: "/html-studio.html", title: "编辑网页", englishTitle: "Editing web pages" },
  imageToUi: { path: "/image-to-ui.html", title: "从截图生成网页", englishTitle: "Web pages from screenshots" },
  creative: { path: "/creative.html", title: "游戏素材与三维模型", englishTitle: "Game assets and 3D models" },
  pictures: { path: "/pictures.html", title: "生成图片", englishTitle: "Generating pictures" },
  studios: { path: "/studios.html", title: "图片与视频创作", englishTitle: "The image and video studios" },
  drama: { path: "/drama.html", title: "制作短剧", englishTitle: "Short dramas" },
  publishing: { path: "/publishing.html", title: "发布到 Cloudflare", englishTitle: "Publishing to Cloudflare" },
  clip: { path: "/clip.html", title: "动画短片", englishTitle: "Animated clips" },
  agenda: { path: "/agenda.html", title: "日程助手", englishTitle: "Agenda" },
  fieldSales: { path: "/field-sales.html", title: "外勤助手", englishTitle: "Field sales" },
  meetings: { path: "/meetings.html", title: "会议助手", englishTitle: "Meeting assistant" },
  projects: { path: "/projects.html", title: "复刻网页与游戏原型", englishTitle: "Site clones and game prototypes" },
  connectors: { path: "/connectors.html", title: "连接器", englishTitle: "Connectors" },
  wecom: { path: "/wecom.html", title: "企业微信", englishTitle: "WeCom" },
  vidora: { path: "/vidora.html", title: "图片与视频的费用", englishTitle: "What pictures and videos cost" },
  faq: { path: "/faq.html", title: "常见问题", englishTitle: "Common questions" },
  changelog: { path: "/changelog.html", title: "更新日志", englishTitle: "Changelog" },
} as const;

/**
 * Follows the list, so a new page needs no change here, and renaming a key makes the compiler
 * point out the plugins that still use the old one.
 */
export type DocumentationPageKey = keyof typeof DOCUMENTATION_PAGES;

/**
 * The type doesn't tie html to the status, so a reader has to check for null even when the status
 * is "ready".
 */
export interface DocumentationPageResult {
  page: DocumentationPageKey;
  status: "ready" | "unavailable";
  url: string;
  title: string;
  html: string | null;
}

/**
 * Any language other than "en-US" gets the Chinese title.
 */
export const documentationTitle = (key: DocumentationPageKey, language: Language): string =>
  DOCUMENTATION_PAGES[key][language === "en-US" ? "englishTitle" : "title"];

/**
 * Inherited names such as "toString" are refused, so a key that passes has an entry with a path
 * and titles.
 */
export const isDocumentationPage = (key: unknown): key is DocumentationPageKey =>
  typeof key === "string" && Object.hasOwn(DOCUMENTATION_PAGES, key);

/**
 * The paths begin with a slash, so the configured origin must not end with one.
 */
export const documentationAddress = (key: DocumentationPageKey): string =>
  DOCUMENTATION_ORIGIN + DOCUMENTATION_PAGES[key].path;

/**
 * Several plugins may share a page, as the three for "creative" do, and an id need not resemble
 * its page's key: "plugin-field-sales" leads to "agenda".
 */
const pluginPages = new Map<string, DocumentationPageKey>([
  ["plugin-doz-ariz", "knowledge"],
  ["plugin-field-sales", "agenda"],
  ["plugin-video-corvanta", "clip"],
  ["plugin-cloudflare-delivery", "publishing"],
  ["plugin-meeting-assistant", "meetings"],
  ["plugin-html-studio", "htmlStudio"],
  ["plugin-game-ui-panel", "creative"],
  ["plugin-sprite-animate", "creative"],
  ["plugin-voxelle", "creative"],
  ["plugin-image-to-ui", "imageToUi"],
  ["plugin-prompt-corvanta", "studios"],
]);

/**
 * A plugin without an entry leads to the overview, so the caller needs no case for a missing page.
 */
export const documentationForPlugin = (pluginId: string): DocumentationPageKey =>
  pluginPages.get(pluginId) ?? "overview";
