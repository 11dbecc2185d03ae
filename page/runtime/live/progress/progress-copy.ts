/*
 * Holds the titles and details for a turn in both languages and picks among them by plain lookup.
 * Three sources compete, and the caller sets their order: a state other than active wins, then
 * what the model is sending, then the kind of work. The reassurance stands apart, since it
 * replaces only a detail and leaves the title of whichever source won. The tables are read-only
 * and typed by their keys, so a missing text shows up in the type check and not as undefined on
 * the page.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { WorkProfile } from "./work-profile.ts";

/**
 * Only active lets the text of the work show through; the other three bring their own from
 * stateTexts.
 */
export type LiveTailState = "active" | "awaiting_approval" | "completed" | "failed";

/**
 * The detail may be empty, as it is in outputCopy, so whoever shows it must cope with a title
 * alone.
 */
export interface ProgressCopy {
  title: string;
  detail: string;
}

/**
 * Record asks for every Language, so adding a language means adding a text to each entry of the
 * tables built on this type.
 */
type CopyTexts = Readonly<Record<Language, ProgressCopy>>;

/**
 * With active excluded, the type check forces stateCopy to deal with that state before it looks
 * anything up here.
 */
const stateTexts: Readonly<Record<Exclude<LiveTailState, "active">, CopyTexts>> = {
  completed: {
    "zh-CN": { title: "已完成", detail: "任务已完成，结果正在显示。" },
    "en-US": { title: "Completed", detail: "The task is complete and the result is being displayed." },
  },
  failed: {
    "zh-CN": { title: "任务失败", detail: "任务以失败告终，请查看上方的失败原因。" },
    "en-US": { title: "Task failed", detail: "The task ended in failure. See the failure details above." },
  },
  awaiting_approval: {
    "zh-CN": { title: "等待审批", detail: "需要你批准后才能继续。" },
    "en-US": { title: "Awaiting approval", detail: "Approval is required before this can continue." },
  },
};

/**
 * A new WorkProfile needs an entry here before the types check. Two entries are shared with the
 * website path: websiteStageCopy falls back to website while evidence is collected and to deploy
 * while a clone is published. A change to either text therefore shows in clones too, and the tests
 * of the website phases compare their Chinese titles word for word.
 */
const profileTexts: Readonly<Record<WorkProfile, CopyTexts>> = {
  deck: {
    "zh-CN": {
      title: "正在生成 HTML Deck",
      detail:
        "正在先生成可预览内容页；早期页面只带基础装潢，长 CSS/JS 收尾后才会成为完整 HTML Deck，通常需要 90-270 秒。",
    },
    "en-US": {
      title: "Generating HTML deck",
      detail:
        "Generating previewable content pages first. Early pages use basic styling; deferred CSS/JS creates the polished final HTML deck. This usually takes 90-270 seconds.",
    },
  },
  image: {
    "zh-CN": { title: "正在生成图片", detail: "正在等待图像模型返回结果，完成后会更新预览或产物卡。" },
    "en-US": {
      title: "Generating image",
      detail: "Waiting for the image model to return results. The preview or artifact card will update when ready.",
    },
  },
  media: {
    "zh-CN": { title: "正在生成", detail: "正在等待图片或视频，完成后会显示在这里。" },
    "en-US": { title: "Generating", detail: "Waiting for the picture or video. It appears here when it is ready." },
  },
  deploy: {
    "zh-CN": { title: "正在部署到 Cloudflare", detail: "正在执行发布命令并等待 Cloudflare 返回访问地址。" },
    "en-US": {
      title: "Deploying to Cloudflare",
      detail: "Running the publish command and waiting for Cloudflare to return the public URL.",
    },
  },
  model: {
    "zh-CN": { title: "正在生成 3D 模型", detail: "远程 3D 生成服务正在处理图片，请保持窗口打开。" },
    "en-US": {
      title: "Generating 3D model",
      detail: "The remote 3D generation service is processing the image. Keep this window open.",
    },
  },
  web: {
    "zh-CN": { title: "正在联网取证", detail: "正在搜索、抓取网页并整理可引用结果。" },
    "en-US": {
      title: "Collecting web evidence",
      detail: "Searching, fetching pages, and organizing citable results.",
    },
  },
  game: {
    "zh-CN": {
      title: "正在生成项目代码",
      detail: "正在整理玩法假设、脚本、本地代码项目等，实现可试玩原型并准备本地项目产物。",
    },
    "en-US": {
      title: "Generating project code",
      detail:
        "Organizing the gameplay hypothesis, scripts, and local project files to build a playable prototype and prepare local artifacts.",
    },
  },
  website: {
    "zh-CN": {
      title: "正在复刻网站取证",
      detail: "正在抓取目标站公开页面、截图、section 结构和静态素材；证据包通过后才会请求项目级审批。",
    },
    "en-US": {
      title: "Collecting website clone evidence",
      detail:
        "Capturing the public target page, screenshots, section structure, and static assets. Project approval comes after the evidence pack passes.",
    },
  },
  project: {
    "zh-CN": {
      title: "正在生成前端项目",
      detail: "正在创建项目文件、组件和可构建入口，完成后可预览或发布。",
    },
    "en-US": {
      title: "Generating frontend project",
      detail: "Creating project files, components, and a buildable entry point so it can be previewed or published.",
    },
  },
  data: {
    "zh-CN": { title: "正在分析数据", detail: "正在读取数据、运行计算并准备输出文件。" },
    "en-US": { title: "Analyzing data", detail: "Reading data, running calculations, and preparing output files." },
  },
  command: {
    "zh-CN": { title: "正在执行本地命令", detail: "正在运行本地脚本或命令，完成后会显示输出与文件。" },
    "en-US": {
      title: "Running local command",
      detail: "Running a local script or command. Output and files will appear when it finishes.",
    },
  },
  generic: {
    "zh-CN": { title: "正在思考", detail: "正在等待模型或本地工具返回结果，请保持窗口打开。" },
    "en-US": {
      title: "Thinking",
      detail: "Waiting for the model or local tools to return results. Keep this window open.",
    },
  },
};

/** What the model is sending right now. */
export type ModelOutput = "reasoning" | "answer";

/**
 * These go before the profile's text in plainAdvance: a deck turn reads "Writing the answer" while
 * the answer arrives, and "Generating HTML deck" again once modelOutput is unset. A website clone
 * doesn't use them, because its path takes the copy from the stage.
 */
const outputTitles: Readonly<Record<ModelOutput, Readonly<Record<Language, string>>>> = {
  reasoning: { "zh-CN": "正在思考", "en-US": "Thinking" },
  answer: { "zh-CN": "正在回答", "en-US": "Writing the answer" },
};

/** Text that is seen arriving needs no detail. */
export const outputCopy = (output: ModelOutput, language: Language): ProgressCopy => ({
  title: outputTitles[output][language],
  detail: "",
});

/** Replaces the detail while the model hasn't sent anything for a while. */
export const reassurance: Readonly<Record<Language, string>> = {
  "zh-CN": "请求已送达，模型还在准备第一段输出；复杂的任务可能需要更久。",
  "en-US": "The request has arrived and the model is preparing its first output. Complex tasks can take longer.",
};

/** Null while the work itself is what there is to tell. */
export const stateCopy = (state: LiveTailState, language: Language): ProgressCopy | null =>
  state === "active" ? null : stateTexts[state][language];

/**
 * Needs no fallback, since the types give each profile and language a text. Work that can't be
 * told apart has a profile of its own, generic.
 */
export const profileCopy = (profile: WorkProfile, language: Language): ProgressCopy => profileTexts[profile][language];
