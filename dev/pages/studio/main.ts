// The studios' screens with made-up content, to be looked at: ?screen=image&theme=light&language=en-US
import { html, nothing, render } from "lit-html";
import { installTooltips } from "../../../page/controls/floating/tooltips.ts";
import { icon } from "../../../page/controls/icon.ts";
import { panelHead } from "../../../page/controls/panels/panel-head.ts";
import { tabList } from "../../../page/controls/panels/tabs.ts";
import { balanceChip } from "../../../page/features/prompt-studio/look/rows.ts";
import { iconAction } from "../../../page/features/prompt-studio/look/task-card.ts";
import { setLanguage } from "../../../page/texts/texts.ts";
import { imageScreen } from "./image-screen.ts";
import { libraryScreen } from "./library-screen.ts";
import { rowsScreen } from "./rows-screen.ts";
import { videoScreen } from "./video-screen.ts";

/**
 * Read once while the page loads. Changing the screen therefore loads the page again with a new
 * query.
 */
const asked = new URLSearchParams(location.search);
const screen = asked.get("screen") ?? "image";
/**
 * Only the exact value "en-US" gives English; a missing or different value gives Chinese.
 */
const isEnglish = asked.get("language") === "en-US";
/** The demonstration's own words, which are in no catalogue. */
const say = (chinese: string, english: string) => (isEnglish ? english : chinese);
document.documentElement.dataset.theme = asked.get("theme") ?? "dark";
// Comes before `render`, so that texts from the page's own catalogue are drawn in the same
// language as those from `say`.
setLanguage(isEnglish ? "en-US" : "zh-CN");
installTooltips();

/**
 * The keys are the values that `screen` may take. "rows" has no tab below, so it is reached only
 * through the query.
 */
const screens: Record<string, (say: Say, variant: string) => unknown> = {
  library: libraryScreen,
  image: imageScreen,
  video: videoScreen,
  rows: rowsScreen,
};

// Choosing a tab keeps the other parameters, because `screen` is spread last and overrides the old
// one: `?screen=image&theme=light` becomes `?screen=video&theme=light`. An unknown screen draws
// the head and a help icon, since the optional call yields undefined.
render(
  html`${panelHead({
    title: say("创作平台", "Studio"),
    icon: "palette",
    switcher: tabList({
      name: "studio",
      label: "Studio",
      value: screen,
      options: [
        { value: "library", label: say("灵感库", "Library") },
        { value: "image", label: say("图片创作", "Images") },
        { value: "video", label: say("视频创作", "Videos") },
      ],
      choose: (value) => location.assign(`?${new URLSearchParams({ ...Object.fromEntries(asked), screen: value })}`),
    }),
    tools: html`${screen === "library" ? nothing : balanceChip({ label: say("余额 $12.48", "Balance $12.48"), state: "ready" })}
    ${iconAction({ label: say("任务中心", "Tasks"), icon: "bell", run() {} })}
    ${iconAction({ label: say("历史", "History"), icon: "history", run() {} })}`,
    helpPage: "vidora",
    close() {},
  })}
  ${screens[screen]?.(say, asked.get("variant") ?? "")}
  ${screens[screen] ? nothing : icon("help-circle")}`,
  document.querySelector<HTMLElement>(".plugin-panel")!,
);

/**
 * The screens import this as a type only, so the circle between them and this module does not
 * exist at run time.
 */
export type Say = typeof say;
