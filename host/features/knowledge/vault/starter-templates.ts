import { writeFrontMatter } from "../../../core/front-matter.ts";

function template(articleId: string, name: string, tags: string[], body: string) {
  return {
    articleId,
    name,
    content: writeFrontMatter({ data: { name, tags, confidence: "medium" }, body: `# ${name}\n${body}` }),
  };
}

/** They link to each other, and hold the headings under which remembered facts are appended. */
export const STARTER_TEMPLATES = [
  template(
    "00_Profile/01-about-me",
    "关于我",
    ["profile"],
    `
写下你是谁、在做什么，回答就会更贴近你。正在推进的事情见 [[02-current-projects]]。

## 身份
- 我的角色：
- 所在团队或行业：

## 工作偏好

## 回答偏好
`,
  ),
  template(
    "10_Projects/02-current-projects",
    "当前项目",
    ["project"],
    `
每个项目写一节：目标、进展和下一步。做过的取舍见 [[03-recent-decisions]]。

## 项目名称
- 目标：
- 当前进展：
- 下一步：
`,
  ),
  template(
    "20_Decisions/03-recent-decisions",
    "最近决定",
    ["decision"],
    `
记下重要的决定和理由，以后可以随时追问。个人背景见 [[01-about-me]]。

## 决定
`,
  ),
];
