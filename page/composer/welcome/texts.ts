/*
 * Holds the Chinese and English wording for an empty thread, its project picker, and the card and
 * dialog that ask for a workspace. Templates fetch a text by calling the exported function with
 * its key. The texts for choosing a project or a workspace each serve in more than one place, so a
 * new wording must suit all of them.
 */
import { defineTexts } from "../../texts/texts.ts";

export const t = defineTexts({
  question: { "zh-CN": "今天从哪里开始？", "en-US": "Where shall we start?" },

  chooseProject: { "zh-CN": "选择项目", "en-US": "Choose a project" },
  searchProjects: { "zh-CN": "搜索项目", "en-US": "Search projects" },
  noMatch: { "zh-CN": "没有匹配的项目", "en-US": "No matching projects" },
  noProject: { "zh-CN": "不在项目中工作", "en-US": "Work without a project" },
  newProject: { "zh-CN": "新建项目", "en-US": "New project" },

  workspace: { "zh-CN": "工作区", "en-US": "Workspace" },
  chooseWorkspace: { "zh-CN": "选择工作区", "en-US": "Choose a workspace" },
  openWorkspace: { "zh-CN": "打开文件夹", "en-US": "Open folder" },
  workspaceGuidance: {
    "zh-CN": "选择一个本地文件夹，智能体会在其中读写文件和运行命令。",
    "en-US": "Choose a local folder in which the agent may read and write files and run commands.",
  },
  noWorkspaces: {
    "zh-CN": "当前还没有已打开的工作区，请先浏览本地目录。",
    "en-US": "There are no open workspaces yet. Browse a local folder first.",
  },
  browse: { "zh-CN": "浏览本地目录", "en-US": "Browse folders" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
});
