// The host refuses a skill with a code; the user is told what it means.
import { errorReason } from "../../shell/notices.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * The keys name meanings, not host codes, so several refusals can share one sentence. The limits
 * in the size text are plain words that nothing here computes; when a limit changes, both
 * languages have to be changed by hand.
 */
const t = defineTexts({
  markdownMissing: {
    "zh-CN": "最外层没有 SKILL.md。请选择直接包含它的文件夹；压缩时不要多包一层文件夹。",
    "en-US":
      "There is no SKILL.md at the top. Pick the folder that holds it, and zip its contents without the folder around them.",
  },
  header: {
    "zh-CN": "SKILL.md 须以含有 name 和 description 的 YAML 信息开头，后面是正文。",
    "en-US": "SKILL.md must open with a YAML block that has a name and a description, followed by its text.",
  },
  name: {
    "zh-CN": "技能的 name 只能由小写字母、数字和连字符组成。",
    "en-US": "A skill's name may hold only lower-case letters, digits and hyphens.",
  },
  descriptor: { "zh-CN": "corvanta-skill.json 的内容无效。", "en-US": "corvanta-skill.json is not valid." },
  runtime: {
    "zh-CN": "技能包含脚本，却没有在 corvanta-skill.json 中声明运行环境。",
    "en-US": "The skill has scripts, but corvanta-skill.json doesn't say what runs them.",
  },
  path: {
    "zh-CN": "技能包里有不安全的路径，例如指向包外的“..”。",
    "en-US": "The package has an unsafe path, such as a “..” that leads out of it.",
  },
  link: {
    "zh-CN": "技能包里有链接或特殊文件，只能包含普通文件。",
    "en-US": "The package has a link or a special file; only plain files are allowed.",
  },
  twins: {
    "zh-CN": "技能包里有重名或只差大小写的路径。",
    "en-US": "The package has paths that are the same, or differ only in case.",
  },
  size: {
    "zh-CN": "技能包过大：最多 1024 个文件，单个 16 MB，合计 64 MB，SKILL.md 不超过 512 KB。",
    "en-US": "The package is too large: at most 1,024 files, 16 MB each, 64 MB in all, and 512 KB for SKILL.md.",
  },
  corrupt: { "zh-CN": "ZIP 文件已损坏，或不是 ZIP 文件。", "en-US": "The file is damaged, or is no ZIP archive." },
  outdated: {
    "zh-CN": "预览已过期，或文件在此期间有了变化，请重新预览。",
    "en-US": "The preview has expired, or the files have changed since. Preview again.",
  },
  selection: { "zh-CN": "所选来源已过期，请重新选择。", "en-US": "The choice has expired. Pick the source again." },
  tampered: {
    "zh-CN": "已安装的副本被改动过，请先还原或移走这个文件。",
    "en-US": "The installed copy was changed. Restore this file or move it away first.",
  },
  busy: {
    "zh-CN": "这个技能正在被另一项操作修改，请稍后再试。",
    "en-US": "Something else is changing this skill. Try again in a moment.",
  },
  foreign: {
    "zh-CN": "这个技能的文件不是由 Corvanta 安装的，或安装后被改动过。不再需要时，请自行删除它的文件夹。",
    "en-US":
      "Its files were not installed by Corvanta, or were changed since. Delete its folder yourself if you don't need it.",
  },
  workspace: {
    "zh-CN": "请先打开一个文件夹，才能保存到工作空间。",
    "en-US": "Open a folder first to save to its workspace.",
  },
});

/**
 * Typing the values as keys of the texts makes a misspelt meaning a compile error, while a
 * misspelt code on the left goes unnoticed and its refusal is shown raw. Partial makes a lookup
 * possibly undefined, which forces the caller to deal with codes that have no entry.
 */
const meanings: Partial<Record<string, Parameters<typeof t>[0]>> = {
  SKILL_MARKDOWN_MISSING: "markdownMissing",
  SKILL_YAML_FRONTMATTER_REQUIRED: "header",
  SKILL_INVALID_MARKDOWN: "header",
  SKILL_INVALID_NAME: "name",
  SKILL_INVALID_DESCRIPTOR: "descriptor",
  SKILL_INVALID_IDENTITY: "descriptor",
  SKILL_INVALID_RUNTIME: "descriptor",
  SKILL_RUNTIME_DECLARATION_REQUIRED: "runtime",
  SKILL_UNSAFE_PATH: "path",
  SKILL_ARCHIVE_LINK: "link",
  SKILL_DIRECTORY_LINK: "link",
  SKILL_SPECIAL_FILE: "link",
  SKILL_CASE_CONFLICT: "twins",
  SKILL_SIZE_LIMIT: "size",
  SKILL_TREE_LIMIT: "size",
  SKILL_ARCHIVE_LIMIT: "size",
  SKILL_MARKDOWN_LIMIT: "size",
  SKILL_ARCHIVE_CORRUPT: "corrupt",
  SKILL_SOURCE_CHANGED: "outdated",
  SKILL_TARGET_CHANGED: "outdated",
  SKILL_PLAN_EXPIRED: "outdated",
  SKILL_PLAN_EXPIRED_OR_CONFLICTED: "outdated",
  SKILL_SELECTION_EXPIRED: "selection",
  SKILL_PACKAGE_TAMPERED: "tampered",
  SKILL_NOT_MANAGED: "foreign",
  SKILL_LOCK_BUSY: "busy",
  SKILL_WORKSPACE_REQUIRED: "workspace",
};

/** The code stays, with the file that it may name, for whoever is asked to help. */
export function skillFailureReason(error: unknown): string {
  // The lookup needs the code at the very start of the reason, before the first colon, as in
  // "SKILL_PACKAGE_TAMPERED: notes.md".
  const reason = errorReason(error);
  // Splitting yields at least one part, even for an empty string, so the assertion holds. The
  // example above is cut to SKILL_PACKAGE_TAMPERED, which leads to the tampered text.
  const meaning = meanings[reason.split(":", 1)[0]!];
  // The whole reason goes into the brackets, so "notes.md" stays visible behind the explanation. A
  // reason without an entry is returned unchanged; the install dialog relies on this when it
  // throws errors that are already worded, such as the one for a thread without a draft.
  return meaning ? `${t(meaning)} (${reason})` : reason;
}
