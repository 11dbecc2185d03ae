import gateway from "../../resources/gateway.json" with { type: "json" };

/** No server has this name: the host answers it with the pages that ship with the application. */
export const SHIPPED_DOCUMENTATION_ORIGIN = "https://documentation.corvanta.invalid";

export const DOCUMENTATION_ORIGIN = gateway.documentationOrigin || SHIPPED_DOCUMENTATION_ORIGIN;

export const DOCUMENTATION_FRAME_NAME = "corvanta-official-documentation";

/** What the frame tells its parent once it wears the window's theme. */
export const DOCUMENTATION_THEME_MESSAGE = "corvanta-documentation-theme-ready";

/** In the order of the panel's selector. */
export const DOCUMENTATION_PAGES = {
  overview: { path: "/overview.html", title: "快速上手" },
  threads: { path: "/threads.html", title: "对话与工作区" },
  permissions: { path: "/permissions.html", title: "审批与安全" },
  models: { path: "/models.html", title: "模型与账户" },
  skills: { path: "/skills.html", title: "技能与专家" },
  knowledge: { path: "/knowledge.html", title: "知识库" },
  htmlStudio: { path: "/html-studio.html", title: "编辑网页" },
  imageToUi: { path: "/image-to-ui.html", title: "从截图生成网页" },
  creative: { path: "/creative.html", title: "游戏素材与三维模型" },
  pictures: { path: "/pictures.html", title: "生成图片" },
  studios: { path: "/studios.html", title: "图片与视频创作" },
  drama: { path: "/drama.html", title: "制作短剧" },
  publishing: { path: "/publishing.html", title: "发布到 Cloudflare" },
  clip: { path: "/clip.html", title: "动画短片" },
  agenda: { path: "/agenda.html", title: "日程助手" },
  fieldSales: { path: "/field-sales.html", title: "外勤助手" },
  meetings: { path: "/meetings.html", title: "会议助手" },
  projects: { path: "/projects.html", title: "复刻网页与游戏原型" },
  connectors: { path: "/connectors.html", title: "连接器" },
  wecom: { path: "/wecom.html", title: "企业微信" },
  vidora: { path: "/vidora.html", title: "图片与视频的费用" },
  faq: { path: "/faq.html", title: "常见问题" },
  changelog: { path: "/changelog.html", title: "更新日志" },
} as const;

export type DocumentationPageKey = keyof typeof DOCUMENTATION_PAGES;

export interface DocumentationPageResult {
  page: DocumentationPageKey;
  status: "ready" | "unavailable";
  url: string;
  title: string;
  html: string | null;
}

export const isDocumentationPage = (key: unknown): key is DocumentationPageKey =>
  typeof key === "string" && Object.hasOwn(DOCUMENTATION_PAGES, key);

export const documentationAddress = (key: DocumentationPageKey): string =>
  DOCUMENTATION_ORIGIN + DOCUMENTATION_PAGES[key].path;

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

export const documentationForPlugin = (pluginId: string): DocumentationPageKey =>
  pluginPages.get(pluginId) ?? "overview";
