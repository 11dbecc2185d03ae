import { words } from "../../../shared/text/words.ts";

/** Names of files and folders, wherever they are. A folder stands for all that is in it. */
const names = words(`
  .git .husky .gitconfig .lfsconfig .pre-commit-config.yaml lefthook.yml lefthook.yaml .lefthook.yml

  .zshenv .zprofile .zshrc .zlogin .zlogout .profile .bash_profile .bash_login .bash_logout .bashrc .kshrc .cshrc .tcshrc
  .envrc .direnvrc .inputrc .screenrc .tmux.conf .curlrc .wgetrc .mise.toml mise.toml .mise .tool-versions .asdfrc
  rust-toolchain rust-toolchain.toml .nvmrc .node-version .python-version .ruby-version .java-version .sdkmanrc

  CLAUDE.md CLAUDE.local.md AGENTS.md AGENT.md AGENTS.override.md GEMINI.md CORVANTA.md MEMORY.md SKILL.md .claude .corvanta .agents .codex
  .gemini .cursor .cursorrules .windsurf .windsurfrules .clinerules .roo .roorules .continue .kiro .junie .amazonq .aider.conf.yml
  .qwen QWEN.md .trae .opencode opencode.json WARP.md .goosehints .mcp.json mcp.json copilot-instructions.md

  .vscode .idea .zed .fleet .nova .devcontainer .devcontainer.json .vim .vimrc .exrc .gvimrc .nvimrc .nvim.lua .dir-locals.el
  .dir-locals-2.el .emacs .emacs.d .lldbinit .gdbinit .irbrc .pryrc .Rprofile .pythonrc .sqliterc .psqlrc .pdbrc .rspec .Renviron

  .npmrc .yarnrc .yarnrc.yml .yarn .pnpmfile.cjs .pnpmfile.mjs bunfig.toml .bunfig.toml .cargo .bundle .gemrc .pip pip.conf pip.ini
  uv.toml .condarc .pypirc .pydistutils.cfg sitecustomize.py usercustomize.py .m2 .mvn .gradle init.gradle nuget.config .sbtopts .jvmopts

  GNUmakefile .bazelrc .buckconfig .justfile Directory.Build.props Directory.Build.targets Directory.Build.rsp
  .mocharc.js .mocharc.cjs .mocharc.json .mocharc.yml .mocharc.yaml node.config.json
`);

const selfStarting = [
  new RegExp(`/(?:${names.map(RegExp.escape).join("|")})(?:/|$)`, "i"),
  // Memories, instructions for a part of a project, and the settings of a workspace.
  /[^/]\.(?:memory\.md|instructions\.md|prompt\.md|chatmode\.md|mdc|code-workspace|sublime-project|pth)$/i,
  /\/\.config\/(?:git|fish|nvim|zed|helix|mise|direnv)\//i,
  /\/(?:Windows)?PowerShell\/[^/]*profile\.ps1$/i,
  /\/(?:Library\/LaunchAgents|Start Menu\/Programs\/Startup|\.config\/(?:autostart|systemd))\//i,
];

/**
 * True for a file on which git, a shell, the system, an agent, an editor or a package manager acts by itself, so that
 * writing it amounts to running a command or to giving an order. What a project's own commands run is not meant.
 */
export function isSelfStartingFile(canonicalPath: string): boolean {
  const path = canonicalPath.replaceAll("\\", "/");
  return selfStarting.some((pattern) => pattern.test(path));
}
