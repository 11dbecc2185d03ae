/*
 * Builds the starting articles of a vault, one set for each language. Both sets pass through
 * template, which puts the front matter and the title around a body. They share their article ids,
 * so the links between the articles read the same in either language.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";

/** Under these, remembered facts are appended. Whoever appends names the Chinese one. */
export const englishHeadings: ReadonlyMap<string, string> = new Map([
  ["工作偏好", "How I like to work"],
  ["回答偏好", "How I like to be answered"],
  ["决定", "Decisions"],
]);

/**
 * The name serves twice, in the front matter and as the top heading. Each body begins with a line
 * break, which leaves an empty line below "# About me".
 */
function template(articleId: string, name: string, tags: string[], body: string) {
  return {
    articleId,
    name,
    content: writeFrontMatter({ data: { name, tags, confidence: "medium" }, body: `# ${name}\n${body}` }),
  };
}

/**
 * The headings 工作偏好, 回答偏好 and 决定 must match the keys of englishHeadings letter for letter, since
 * they are looked up by them.
 */
const chinese = [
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

/**
 * Takes its headings from the map, so that they can't drift apart from it. A misspelt key would
 * put "undefined" into the article. The type is a plain array, so the compiler won't notice an
 * article that only one language has.
 */
const english = [
  template(
    "00_Profile/01-about-me",
    "About me",
    ["profile"],
    `
Write down who you are and what you do, and answers will fit you better. What you are working on is in [[02-current-projects]].

## Who I am
- My role:
- My team or industry:

## ${englishHeadings.get("工作偏好")}

## ${englishHeadings.get("回答偏好")}
`,
  ),
  template(
    "10_Projects/02-current-projects",
    "Current projects",
    ["project"],
    `
Give each project a section with its goal, progress and next step. The choices made so far are in [[03-recent-decisions]].

## Name of the project
- Goal:
- Progress:
- Next step:
`,
  ),
  template(
    "20_Decisions/03-recent-decisions",
    "Recent decisions",
    ["decision"],
    `
Note important decisions and the reasons for them, so that you can ask about them later. Who you are is in [[01-about-me]].

## ${englishHeadings.get("决定")}
`,
  ),
];

/** They link to each other, and hold the headings under which remembered facts are appended. */
export const STARTER_TEMPLATES: Record<Language, typeof chinese> = { "zh-CN": chinese, "en-US": english };
