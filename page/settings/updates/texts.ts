/*
 * Holds the wording of the update section, the forced-restart question and the announcement of a
 * new version, in Chinese and English. Much of it is looked up by keys put together at run time,
 * so a search for a key's full name may find no use of it. headline() in update-view-model.ts
 * takes the phase itself as the key of the title, and the phase with ".detail" as that of the
 * explanation. The action names "check", "restart", "later" and "force-restart" are the keys of
 * their button labels as well.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * A new phase needs both its keys here, unless headline() treats it apart as it does "error": that
 * phase borrows "available" with "usable" after a failed download and the "idle" pair otherwise,
 * and its cause comes from "failed." plus the error context. Words in braces are filled from t()'s
 * second argument: version 1.2.3 and build 2 give "v1.2.3 (build 2)". The page tests find buttons
 * and messages by their Chinese wording, such as "推迟" for "new.later" and "仍然重启" for
 * "force-restart", so a change there has to be made in updates.page.test.ts too.
 */
export const t = defineTexts({
  title: { "zh-CN": "应用更新", "en-US": "Updates" },
  lead: {
    "zh-CN": "新版本会在后台下载，只有你确认后才会重启并安装。",
    "en-US": "New versions download in the background and are installed only when you say so.",
  },
  changelog: { "zh-CN": "查看更新日志", "en-US": "View the changelog" },
  current: { "zh-CN": "当前版本", "en-US": "Current version" },
  version: { "zh-CN": "v{version}（内部版本 {build}）", "en-US": "v{version} (build {build})" },
  availableVersion: { "zh-CN": "可用版本：{label}", "en-US": "Available: {label}" },
  checkedAt: { "zh-CN": "最近检查：{time}", "en-US": "Last checked: {time}" },
  progress: { "zh-CN": "更新下载进度", "en-US": "Update download progress" },
  notes: { "zh-CN": "版本说明", "en-US": "Release notes" },
  reading: { "zh-CN": "正在读取...", "en-US": "Loading..." },

  check: { "zh-CN": "检查更新", "en-US": "Check for updates" },
  restart: { "zh-CN": "重启更新", "en-US": "Restart and update" },
  later: { "zh-CN": "稍后更新", "en-US": "Update later" },
  "force-restart": { "zh-CN": "仍然重启", "en-US": "Restart anyway" },

  loading: { "zh-CN": "正在读取更新状态", "en-US": "Loading update status" },
  "loading.detail": { "zh-CN": "请稍候。", "en-US": "Please wait." },
  disabled: { "zh-CN": "自动更新尚未配置", "en-US": "Automatic updates are not configured" },
  "disabled.detail": {
    "zh-CN": "当前版本仍可正常使用，配置公开更新地址后会自动启用。",
    "en-US": "This version remains usable. Updates will enable automatically after a public feed URL is configured.",
  },
  idle: { "zh-CN": "当前版本", "en-US": "Current version" },
  "idle.detail": {
    "zh-CN": "应用会在后台定期检查新版本。",
    "en-US": "The app periodically checks for new versions in the background.",
  },
  checking: { "zh-CN": "正在检查更新", "en-US": "Checking for updates" },
  "checking.detail": { "zh-CN": "正在连接更新服务，请稍候。", "en-US": "Connecting to the update service." },
  "not-available": { "zh-CN": "已是最新版本", "en-US": "You are up to date" },
  "not-available.detail": { "zh-CN": "当前没有可用的新版本。", "en-US": "No newer version is available." },
  available: { "zh-CN": "发现新版本 v{version}", "en-US": "Version v{version} is available" },
  "available.detail": { "zh-CN": "已开始在后台准备下载。", "en-US": "The download is starting in the background." },
  downloading: { "zh-CN": "正在后台下载 v{version}", "en-US": "Downloading v{version} in the background" },
  "downloading.detail": {
    "zh-CN": "下载期间可以继续正常使用应用。",
    "en-US": "You can keep using the app while it downloads.",
  },
  downloaded: { "zh-CN": "新版本已下载", "en-US": "Update downloaded" },
  "downloaded.detail": {
    "zh-CN": "点击“重启更新”后，应用会退出、安装并自动重新打开。",
    "en-US": "Restart to close the app, install the update, and reopen automatically.",
  },
  "install-blocked": { "zh-CN": "当前有任务正在执行", "en-US": "Active work is blocking the update" },
  "install-blocked.detail": {
    "zh-CN": "立即重启可能会中断下面的工作。你可以稍后更新，或确认后仍然重启。",
    "en-US": "Restarting now may interrupt the work below. Update later or force the restart.",
  },
  blocker: { "zh-CN": "{label}（{detail}）", "en-US": "{label} ({detail})" },
  installing: { "zh-CN": "正在重启并安装更新", "en-US": "Restarting to install the update" },
  "installing.detail": {
    "zh-CN": "应用即将关闭并自动重新打开。",
    "en-US": "The app will close and reopen automatically.",
  },
  usable: { "zh-CN": "当前版本仍可正常使用。", "en-US": "The current version remains fully usable." },
  "failed.download": {
    "zh-CN": "新版本下载失败，请稍后重试。",
    "en-US": "The update download failed. Try again later.",
  },
  "failed.install": {
    "zh-CN": "更新安装未能启动，请稍后重试。",
    "en-US": "The update installation could not start. Try again later.",
  },
  "failed.check": {
    "zh-CN": "暂时无法连接更新服务，请稍后重试。",
    "en-US": "The update service is temporarily unavailable. Try again later.",
  },

  "new.version": { "zh-CN": "{version} 版本发布", "en-US": "Version {version}" },
  "new.close": { "zh-CN": "推迟更新", "en-US": "Postpone the update" },
  "new.text": {
    "zh-CN": "安装包已准备好。更新将退出并重新打开 Corvanta。",
    "en-US": "The update is ready. Installing it closes and reopens Corvanta.",
  },
  "new.loading": { "zh-CN": "正在加载本版更新说明…", "en-US": "Loading this version's notes…" },
  "new.unpublished": {
    "zh-CN": "该版本的更新说明尚未发布，你可以稍后重试或继续更新。",
    "en-US": "This version's notes aren't published yet. Try again later, or update anyway.",
  },
  "new.unavailable": {
    "zh-CN": "暂时无法加载更新说明，你可以重试或继续更新。",
    "en-US": "The notes can't be loaded. Try again, or update anyway.",
  },
  "new.retry": { "zh-CN": "重试", "en-US": "Retry" },
  "new.changelog": { "zh-CN": "查看完整更新日志", "en-US": "View the whole changelog" },
  "new.later": { "zh-CN": "推迟", "en-US": "Later" },
  "new.update": { "zh-CN": "更新", "en-US": "Update" },
  "new.updating": { "zh-CN": "更新中…", "en-US": "Updating…" },
  "new.failed": { "zh-CN": "未能开始更新，请稍后重试。", "en-US": "The update could not start. Try again later." },
});
