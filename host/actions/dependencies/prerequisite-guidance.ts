// What the user is told about a tool that is missing before a run starts. Nothing is installed then.
import { hostPlatform } from "../../core/platform.ts";
import { createPlatformRuntime } from "../platform/platform-runtime.ts";
import { type InstallableTool, installableTools, wingetArguments } from "./install-suggestions.ts";

/**
 * What the guidance text needs for one tool on one platform. On Windows only the first install
 * command is shown, on macOS all of them are offered as alternatives.
 */
interface PrerequisiteGuidanceEntry {
  label: string;
  usedFor: string;
  installCommands: string[];
}

/**
 * The names are the spellings a caller may ask for, in lower case because lookups are lowered. The
 * tool is a key of installableTools, and one entry serves all its names.
 */
const prerequisites = [
  { names: ["node"], tool: "node", usedFor: "运行 JavaScript 程序" },
  { names: ["npm", "npm.cmd", "npx", "npx.cmd"], tool: "npm", usedFor: "安装依赖并构建 Node.js 项目" },
  { names: ["python", "python3", "py"], tool: "python", usedFor: "运行 Python 脚本" },
  { names: ["git"], tool: "git", usedFor: "克隆仓库和提交代码" },
  { names: ["rg"], tool: "rg", usedFor: "搜索工作区文件" },
];

/**
 * Builds a table once, when the module loads. The describe callback supplies the part that depends
 * on the platform, and usedFor is the same for both.
 */
function guidanceTable(describe: (tool: InstallableTool) => Omit<PrerequisiteGuidanceEntry, "usedFor">) {
  const table = new Map<string, PrerequisiteGuidanceEntry>();
  for (const { names, tool, usedFor } of prerequisites) {
    const installable = installableTools.get(tool);
    if (installable) for (const name of names) table.set(name, { ...describe(installable), usedFor });
  }
  return table;
}

export const WINDOWS_PREREQUISITE_GUIDANCE = guidanceTable((tool) => ({
  label: tool.windowsLabel,
  installCommands: [`winget ${wingetArguments(tool).join(" ")}`],
}));

export const MACOS_PREREQUISITE_GUIDANCE = guidanceTable(({ macLabel, brew }) => ({
  label: macLabel,
  // Apple's command line tools bring these two.
  installCommands: [`brew install ${brew}`, ...(["git", "python"].includes(brew) ? ["xcode-select --install"] : [])],
}));

/**
 * Only npm and npx are mapped to the platform's executable. Any other name comes back exactly as
 * given, with its case and spaces.
 */
export function prerequisiteExecutableName(toolName: string, platform: string = hostPlatform()): string {
  const { npmExecutable, npxExecutable } = createPlatformRuntime(platform);
  const name = toolName.trim().toLowerCase();
  if (name === "npm" || name === "npm.cmd") return npmExecutable;
  return name === "npx" || name === "npx.cmd" ? npxExecutable : toolName;
}

/**
 * Returns null for a tool without an entry. The lookup is trimmed and lowered, but the message
 * repeats the name as the caller wrote it.
 */
export function buildPrerequisiteGuidance(toolName: string, platform: string = hostPlatform()): string | null {
  const onWindows = createPlatformRuntime(platform).platform === "win32";
  const entry = (onWindows ? WINDOWS_PREREQUISITE_GUIDANCE : MACOS_PREREQUISITE_GUIDANCE).get(
    toolName.trim().toLowerCase(),
  );
  if (!entry) return null;
  const { label, usedFor, installCommands } = entry;
  // On macOS, git has two commands, so the text says "之一" and joins them with "或"; node has one
  // and gets neither.
  return [
    `本机未检测到 ${toolName}（${label}），它是${usedFor}的前置条件。`,
    onWindows
      ? `可在 PowerShell 中运行以下命令安装：${installCommands[0]}`
      : `可在终端中运行以下命令${installCommands.length > 1 ? "之一" : ""}安装：${installCommands.join(" 或 ")}`,
    "安装完成后重新发起本任务即可继续。Corvanta 不会在未经批准的情况下自动安装任何软件。",
  ].join("\n");
}
