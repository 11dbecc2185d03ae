// The screens of the short drama studio with made-up content, to be looked at: ?screen=home&theme=light&language=en-US
import { html, render } from "lit-html";
import { installTooltips } from "../../../page/controls/floating/tooltips.ts";
import { panelHead } from "../../../page/controls/panels/panel-head.ts";
import { tabList } from "../../../page/controls/panels/tabs.ts";
import { dramaTools } from "../../../page/features/drama/look/tools.ts";
import { iconAction } from "../../../page/features/prompt-studio/look/task-card.ts";
import { setLanguage } from "../../../page/texts/texts.ts";
import { productionScreens } from "./production-screens.ts";
import { professionalScreens } from "./professional-screens.ts";
import { quickScreens } from "./quick-screens.ts";
import { tutorialScreens } from "./tutorial-screens.ts";

/**
 * Without parameters the page shows the home screen, dark and in Chinese. Any language but `en-US`
 * also gives Chinese.
 */
const asked = new URLSearchParams(location.search);
const screen = asked.get("screen") ?? "home";
const isEnglish = asked.get("language") === "en-US";
/** The demonstration's own words, which are in no catalogue. */
const say = (chinese: string, english: string) => (isEnglish ? english : chinese);
document.documentElement.dataset.theme = asked.get("theme") ?? "dark";
// The language is set before the first render, so that texts the components look up themselves
// agree with those chosen by `say`.
setLanguage(isEnglish ? "en-US" : "zh-CN");
installTooltips();

/**
 * The keys are the values that `?screen=` accepts. They have to differ across the four groups,
 * since a later group replaces an entry of the same name.
 */
const screens: Record<string, (say: Say) => unknown> = {
  ...quickScreens,
  ...professionalScreens,
  ...productionScreens,
  ...tutorialScreens,
};
/**
 * This decides which way of working the head shows as chosen. A screen of any other group, or an
 * unknown one, counts as professional.
 */
const isQuick = screen in quickScreens;

// The head is the same for all screens, except that `progress` adds the notice of running shots.
// An unknown screen name leaves the part below the head empty, without an error.
render(
  html`${panelHead({
    title: say("创作平台", "Studio"),
    icon: "palette",
    switcher: tabList({
      name: "studio",
      label: "Studio",
      value: "drama",
      options: [
        { value: "library", label: say("灵感库", "Library") },
        { value: "image", label: say("图片创作", "Images") },
        { value: "video", label: say("视频创作", "Videos") },
        { value: "drama", label: say("短剧制作", "Dramas") },
      ],
      choose() {},
    }),
    tools: html`${dramaTools({
      label: say("制作方式", "Way to work"),
      value: isQuick ? "quick" : "professional",
      modes: [
        { value: "quick", label: say("快速制作", "Quick") },
        { value: "professional", label: say("专业制作", "Professional") },
      ],
      choose() {},
      active:
        screen === "progress"
          ? {
              text: say("2 个镜头正在生成", "2 shots in the making"),
              label: say("查看进度 →", "Progress →"),
              open() {},
            }
          : undefined,
      tasks: { label: say("任务中心", "Tasks"), run() {} },
      guide: { label: say("新手引导", "Guide"), run() {} },
    })}
    ${iconAction({ label: say("任务中心", "Tasks"), icon: "bell", run() {} })}
    ${iconAction({ label: say("历史", "History"), icon: "history", run() {} })}`,
    helpPage: "vidora",
    close() {},
  })}
  <div class="drama-root">${screens[screen]?.(say)}</div>`,
  document.querySelector<HTMLElement>(".plugin-panel")!,
);

/**
 * The screen files import this as a type, which is gone at run time, so they don't load this
 * module in a circle.
 */
export type Say = typeof say;
