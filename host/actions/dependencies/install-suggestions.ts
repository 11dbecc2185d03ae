// Nothing is installed without an approval: every suggestion built here requires one.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { timedId } from "../../core/clock.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { ManagedPythonRuntime, TrustedPythonPackage } from "../platform/managed-python.ts";
import { buildShellInvocation, createPlatformRuntime } from "../platform/platform-runtime.ts";
import { normalizeExecutableName } from "./package-names.ts";

/**
 * How one tool is named to each package manager and to the user. The brew and macLabel pair serves
 * every platform that is not Windows.
 */
export interface InstallableTool {
  brew: string;
  macLabel: string;
  winget: string;
  windowsLabel: string;
}

/**
 * Shared by "node" and "npm" below, because npm comes with Node.js.
 */
const node = { brew: "node", macLabel: "Node.js LTS", winget: "OpenJS.NodeJS.LTS", windowsLabel: "Node.js LTS" };
const ripgrep = { brew: "ripgrep", macLabel: "ripgrep", winget: "BurntSushi.ripgrep.MSVC", windowsLabel: "ripgrep" };

/**
 * Keys must be in the form that normalizeExecutableName returns: lower case, without extension,
 * and "python" for "python3". The prerequisite guidance looks its tools up here too, and silently
 * drops one whose key is gone.
 */
export const installableTools: ReadonlyMap<string, InstallableTool> = new Map([
  ["git", { brew: "git", macLabel: "Git", winget: "Git.Git", windowsLabel: "Git for Windows" }],
  ["python", { brew: "python", macLabel: "Python 3", winget: "Python.Python.3.12", windowsLabel: "Python 3.12" }],
  ["node", node],
  ["npm", node],
  ["rg", ripgrep],
  ["ripgrep", ripgrep],
]);

/**
 * With -e the id must match exactly, and --source keeps winget to its own repository. The shown
 * command and the real arguments both come from this list, so they cannot drift apart.
 */
export const wingetArguments = (tool: InstallableTool): string[] => [
  "install",
  "--id",
  tool.winget,
  "-e",
  "--source",
  "winget",
];

/**
 * Pins each package to its catalogued version. The command is written for a plain "python" first,
 * and bindSuggestion then points it at the managed interpreter.
 */
export function buildManagedPythonDependencyInstallSuggestion(
  packages: readonly TrustedPythonPackage[],
  runtime: ManagedPythonRuntime,
): CommandSuggestion {
  const specs = packages.map(({ distribution, version }) => `${distribution}==${version}`);
  const names = packages.map(({ distribution }) => distribution).join(", ");
  const install = installSuggestion("python", `Python dependency: ${names}`, {
    subject: `the trusted Python dependency ${specs.join(", ")}`,
    command: `python -m pip install ${specs.join(" ")}`,
    executable: "python",
    args: ["-m", "pip", "install", ...specs],
  });
  return runtime.bindSuggestion(install).suggestion;
}

/**
 * Installs by bare name, without a version, through the pip of the given interpreter, so that the
 * package lands where the failed command looks for it.
 */
export function buildPythonDependencyInstallSuggestion(
  packageNames: readonly string[],
  interpreter: string,
  platform: string,
  packagesPath?: string | null,
): CommandSuggestion {
  // An empty string drops the option from both the shown command and the arguments.
  const target = platform === "darwin" && packagesPath ? packagesPath : "";
  // Quoting is for the shown command only: "/My Tools/python3" gets quotes there, while the
  // executable field keeps the raw path.
  const shownInterpreter = /\s/.test(interpreter) ? JSON.stringify(interpreter) : interpreter;
  const names = packageNames.join(", ");
  return installSuggestion("python", `Python dependency: ${names}`, {
    subject: `the missing Python dependency ${names}`,
    command: `${shownInterpreter} -m pip install${target && ` --target ${JSON.stringify(target)}`} ${packageNames.join(" ")}`,
    executable: interpreter,
    args: ["-m", "pip", "install", ...(target ? ["--target", target] : []), ...packageNames],
  });
}

export function buildNodeDependencyInstallSuggestion(
  packageName: string,
  platform: string = hostPlatform(),
): CommandSuggestion {
  // The user sees "npm", whereas the executable is the platform's own name for it.
  return installSuggestion("node", `Node dependency: ${packageName}`, {
    subject: `the missing Node dependency ${packageName}`,
    command: `npm install ${packageName}`,
    executable: createPlatformRuntime(platform).npmExecutable,
    args: ["install", packageName],
  });
}

/**
 * Accepts a full path as well as a bare name. A tool outside the table gives null, so no install
 * is offered for it.
 */
export function buildCliDependencyInstallSuggestion(
  executable: string,
  platform: string = hostPlatform(),
): CommandSuggestion | null {
  const onWindows = createPlatformRuntime(platform).platform === "win32";
  const name = normalizeExecutableName(executable);
  const tool = installableTools.get(name);
  if (!tool) return null;
  const subject = onWindows ? tool.windowsLabel : tool.macLabel;
  const command = onWindows ? `winget ${wingetArguments(tool).join(" ")}` : `brew install ${tool.brew}`;
  // winget is started directly with its arguments, while brew goes through a shell invocation
  // built from the command text.
  const invocation = onWindows
    ? { executable: "winget", args: wingetArguments(tool) }
    : buildShellInvocation(platform, command);
  return installSuggestion(`cli-${name}`, `runtime dependency: ${subject}`, { subject, command, ...invocation });
}

/**
 * Both the ids made below and isDependencyInstall depend on this prefix. If they differed, a
 * failed install could be answered with an offer for another one.
 */
const installId = "dependency-install";

/** The host's own offer to install what a command has missed. */
export const isDependencyInstall = ({ id }: Pick<CommandSuggestion, "id">): boolean => id.startsWith(installId);

/**
 * Taking subject out of the rest keeps it from ending up as a field of the suggestion. The label
 * also becomes the title of the approval, such as "Install Python dependency: tabulate".
 */
function installSuggestion(
  kind: string,
  title: string,
  { subject, ...invocation }: { subject: string } & Pick<CommandSuggestion, "command" | "executable" | "args">,
): CommandSuggestion {
  return {
    id: timedId(`${installId}-${kind}`),
    label: `Install ${title}`,
    ...invocation,
    reason: `Install ${subject} so the blocked local runtime task can continue.`,
    permissionLevel: "approval_required",
  };
}
