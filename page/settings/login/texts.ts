/*
 * Holds the words of the login pages in Chinese and English: a table of messages for account
 * errors, and a lookup function for the other texts. The error table is a record over
 * AccountErrorCode and Language, so a new code or language doesn't compile until its messages are
 * written. It keeps both languages side by side and leaves the choice to its reader, whereas t is
 * called with a key and, where a text has places to fill, with their values. The opening overlay
 * and the descriptions of a key's models get their words from t, so renaming a key here means
 * changing them as well.
 */
import type { AccountErrorCode } from "../../../shared/account/account-errors.ts";
import { velmoraSite } from "../../../shared/account/sites.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { shellTexts } from "../../texts/shell-texts.ts";
import { defineTexts } from "../../texts/texts.ts";

/** What a user is told when the account could not be connected: the cause, and what to do next. */
export const LOGIN_ERROR_MESSAGES: Readonly<Record<AccountErrorCode, Readonly<Record<Language, string>>>> = {
  invalid_api_key: {
    "zh-CN": "这个 API Key 无效，请核对 Key 和所选站点后重新输入。",
    "en-US": "This API key isn't valid. Check the key and the chosen site, then enter it again.",
  },
  access_denied: {
    "zh-CN": "这个 API Key 没有访问权限，请在 Velmora 网站检查它的权限，或换一个 Key。",
    "en-US": "This API key has no access. Check its permissions on the Velmora website, or use another key.",
  },
  rate_limited: {
    "zh-CN": "请求过于频繁，请等一分钟再试。",
    "en-US": "There were too many requests. Wait a minute, then try again.",
  },
  no_usable_models: {
    "zh-CN": "这个 API Key 没有可用的模型，请在 Velmora 网站为它开通模型，或换一个 Key。",
    "en-US": "This API key has no models. Add some on the Velmora website, or use another key.",
  },
  no_media_models: {
    "zh-CN": "这个 API Key 没有图片或视频模型，请在 Velmora 网站为它开通，或换一个 Key。",
    "en-US": "This API key has no image or video models. Add some on the Velmora website, or use another key.",
  },
  network_unavailable: {
    "zh-CN": "连接不上 Velmora，请检查网络后重试。",
    "en-US": "Velmora can't be reached. Check your network, then try again.",
  },
  service_unavailable: {
    "zh-CN": "模型服务暂时不可用，请稍后重试。",
    "en-US": "The model service is unavailable at the moment. Try again later.",
  },
  catalog_invalid: {
    "zh-CN": "Velmora 返回的模型目录无法读取，请稍后重试。",
    "en-US": "The model list from Velmora can't be read. Try again later.",
  },
  secure_storage_unavailable: {
    "zh-CN": "系统的安全存储不可用，无法保存 API Key，请解锁后重新打开 Corvanta。",
    "en-US": "The system's secure storage can't keep the API key. Unlock it, then open Corvanta again.",
  },
  credential_corrupt: {
    "zh-CN": "保存的 API Key 已无法读取，请重新输入。",
    "en-US": "The saved API key can't be read any more. Enter it again.",
  },
  persistence_failed: {
    "zh-CN": "登录信息没能保存到这台电脑，请检查磁盘空间后重试。",
    "en-US": "The login couldn't be saved on this computer. Check the free disk space, then try again.",
  },
  workspace_setup_required: {
    "zh-CN": "默认工作区没能建好，请检查磁盘空间和文件夹权限后重新登录。",
    "en-US": "The default workspace couldn't be created. Check disk space and folder permissions, then log in again.",
  },
};

/**
 * The shell's texts are spread in first, so a key repeated below would replace the shell's. Names
 * in braces are filled from the values passed under the same names: kind "Images" and names "a, b"
 * turn "{kind}: {names}" into "Images: a, b". Such a name must therefore match in both languages
 * and at the call. The keys for image, video and llm are also built from the kind when the
 * capability lines are made, so searching for the whole key misses that use. The Chinese site
 * labels are read from velmoraSite once, when the module loads.
 */
export const t = defineTexts({
  ...shellTexts,
  "login.welcome": { "zh-CN": "Welcome to Corvanta", "en-US": "Welcome to Corvanta" },
  "login.reconnect": { "zh-CN": "重新连接 Velmora", "en-US": "Reconnect to Velmora" },
  "login.keyOver": {
    "zh-CN": "保存的 API Key 已失效，可能已被撤销或过期。请输入一个新的 API Key。",
    "en-US": "The saved API key is no longer accepted. It may have been revoked or have expired. Enter a new one.",
  },
  "login.connect": { "zh-CN": "Connect to Velmora", "en-US": "Connect to Velmora" },
  "login.connect.closed": { "zh-CN": "暂未开放", "en-US": "Not available yet" },
  "login.useKey": { "zh-CN": "Use API Key", "en-US": "Use API Key" },

  "login.back": { "zh-CN": "返回登录方式", "en-US": "Back to the ways to log in" },
  "login.back.short": { "zh-CN": "返回", "en-US": "Back" },
  "login.key": { "zh-CN": "API Key", "en-US": "API Key" },
  "login.key.show": { "zh-CN": "显示 API Key", "en-US": "Show the API key" },
  "login.key.hide": { "zh-CN": "隐藏 API Key", "en-US": "Hide the API key" },
  "login.key.get": { "zh-CN": "获取 API Key", "en-US": "Get an API key" },
  "login.continue": { "zh-CN": "继续", "en-US": "Continue" },
  "login.connecting": { "zh-CN": "正在连接...", "en-US": "Connecting..." },
  "login.requestNumber": { "zh-CN": "请求编号：", "en-US": "Request number: " },

  "login.sites": { "zh-CN": "Velmora 站点", "en-US": "Velmora site" },
  "login.sites.choose": { "zh-CN": "选择 Velmora 站点", "en-US": "Choose the Velmora site" },
  "login.site.production": { "zh-CN": velmoraSite("production").label, "en-US": "Production" },
  "login.site.test": { "zh-CN": velmoraSite("test").label, "en-US": "Test" },
  "login.site.changed": {
    "zh-CN": "请输入{site}站点的 API Key。",
    "en-US": "Enter an API key of the site “{site}”.",
  },
  "login.website.failed": {
    "zh-CN": "无法打开 Velmora，请稍后重试。",
    "en-US": "Velmora couldn't be opened. Try again later.",
  },

  "signOut.title": { "zh-CN": "退出登录", "en-US": "Sign out" },
  "signOut.text": {
    "zh-CN": "这台电脑会清除 Velmora 的 API Key。对话和文件会保留，再次登录后可以继续。",
    "en-US": "This computer forgets the Velmora API key. Your chats and files stay, and go on once you sign in again.",
  },

  "login.entering": { "zh-CN": "正在进入 Corvanta", "en-US": "Opening Corvanta" },

  "velmora.models.image": { "zh-CN": "图片", "en-US": "Images" },
  "velmora.models.video": { "zh-CN": "视频", "en-US": "Videos" },
  "velmora.models.llm": { "zh-CN": "聊天", "en-US": "Chat" },
  "velmora.models.line": { "zh-CN": "{kind}：{names}", "en-US": "{kind}: {names}" },
  "velmora.models.separator": { "zh-CN": "、", "en-US": ", " },
  "velmora.models.none": { "zh-CN": "暂未授权", "en-US": "none granted" },
  "velmora.models.unknown": {
    "zh-CN": "可用模型尚未检测，请刷新模型目录。",
    "en-US": "The available models aren't known yet. Refresh the model list.",
  },
  "velmora.models.onlyMedia": {
    "zh-CN": "这个 API Key 只有图片和视频模型，不能聊天；请在设置中更换 Key 或启用其他模型服务。",
    "en-US":
      "This API key only has image and video models. To chat, replace the key or enable another provider in the settings.",
  },
  "velmora.models.noLanguage": {
    "zh-CN": "这个 API Key 没有语言模型，不能聊天；请在设置中更换 Key 或启用其他模型服务。",
    "en-US":
      "This API key has no language models. To chat, replace the key or enable another provider in the settings.",
  },
});
