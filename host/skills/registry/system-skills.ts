// The skills that ship with the application. Their documents lie in resources/skills.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { words } from "../../../shared/text/words.ts";
import { readFrontMatter } from "../../core/front-matter.ts";

const DOCUMENT_FOLDER = join(import.meta.dirname, "../../../resources/skills");

type Row = [id: string, name: string, summary: string, tags: string];

// The conversation shows a skill's name as a chip wherever it occurs, so no name may be an everyday phrase.
const rows: Row[] = [
  ["doc-process", "文档处理助手", "读取、提取和整理 PDF、Word、Excel 与 CSV。", "文档 表格 PDF"],
  ["ppt-corvanta", "PPT Corvanta", "先定大纲，再定风格，最后生成演示文稿。", "演示 幻灯片 PPT"],
  ["dashboard-builder", "数据看板助手", "把表格数据做成可交互的本地网页看板。", "数据 图表 看板"],
  ["task-planner", "任务规划助手", "把模糊的目标拆成可执行、可验收的步骤。", "计划 拆解 目标"],
  ["code-generator", "脚本编写助手", "编写本地脚本，经你批准后运行。", "代码 脚本 Python"],
  ["imagegen", "Image Gen", "按描述生成图片，或修改附上的图片。", "图片 设计 素材"],
  ["kol-reply-drafter", "达人回复助手", "判断达人消息的合作意向，起草多语言回复。", "达人 回复 多语言"],
  ["game-guide-writer", "游戏攻略助手", "查证近期版本更新，写出版本总结与攻略。", "游戏 攻略 版本"],
  ["game-live-demo", "Game Live Demo", "把玩法想法做成能在浏览器里试玩的原型。", "游戏 原型 试玩"],
  ["website-cloner", "Website Cloner", "对公开网页取证，生成可以构建的静态站点。", "网站 复刻 静态站点"],
  ["doz-ariz", "DOZ Ariz", "从本地知识库查找答案，按你的要求记下内容。", "知识库 记忆"],
  ["feishu-doc", "飞书文档助手", "搜索、阅读飞书文档，新建纯文本文档。", "飞书 文档"],
  ["wecom-doc", "企业微信助手", "查阅企业微信里的内容，经你批准后写入。", "企业微信 文档"],
  ["clip-corvanta", "Clip Corvanta", "挑选视频风格，并渲染确认过的短片。", "视频 动效"],
  ["skill-creator", "Skill Creator", "把你的做法整理成可以反复使用的技能。", "技能 创建"],
  ["skill-installer", "Skill Installer", "指引你从文件夹或 ZIP 导入、更新技能。", "技能 导入"],
  ["workspace-memory", "工作区记忆助手", "回顾这个工作区已有的约定、产物和进展。", "记忆 回顾"],
  ["verification-agent", "结果验证助手", "运行项目自己的检查，如实报告结果。", "验证 测试"],
  ["recovery-toolkit", "故障恢复助手", "查明失败原因，做最小的修复并再次验证。", "排错 修复"],
  ["command-hud", "Command HUD", "列出这个工作区里可用的命令及其用途。", "命令 概览"],
];

/** Only the user chooses these. */
const explicitIds = words("clip-corvanta");

/** Those whose document serves an ordinary request, so that the model may pick them unasked. */
export const IMPLICIT_SYSTEM_SKILL_IDS: ReadonlySet<string> = new Set(
  rows.map(([id]) => id).filter((id) => !explicitIds.includes(id)),
);

/** Those that the host can also activate by itself, without a turn. */
const runnableIds = words(
  "imagegen skill-creator skill-installer workspace-memory verification-agent recovery-toolkit command-hud game-live-demo",
);

export const SYSTEM_SKILLS = rows.map(([id, name, summary, tags]) => {
  const skillMarkdown = readFileSync(join(DOCUMENT_FOLDER, `${id}.md`), "utf8");
  return {
    id,
    name,
    summary,
    description: String(readFrontMatter(skillMarkdown).data.description),
    scope: "system",
    kind: "skill",
    sourceLabel: "Corvanta",
    tags: tags.split(" "),
    commandHint: `$${id}`,
    skillMarkdown,
    runnable: runnableIds.includes(id),
  } satisfies Partial<SkillRegistryEntry>;
});
