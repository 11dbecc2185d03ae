/*
 * Decides whether a git, npm, pnpm or yarn command line needs approval as a publishing one. The
 * program's name selects a tool, whose tables are used to step over the global options, and the
 * words left go to that tool's own test. An option outside the tables counts as publishing, since
 * the action behind it can't be located.
 */
import { words } from "../../../shared/text/words.ts";
import type { Platform } from "../../core/platform.ts";
import { executableName } from "./syntax/executable-name.ts";

export const PUBLICATION_APPROVAL_REASON = "Publishing changes to a remote always needs approval.";

interface PublishingTool {
  valueOptions: string[];
  switches: string[];
  /** Reads what follows the global options. */
  publishes(args: string[]): boolean;
}

/**
 * Anchored at the action: "subtree --prefix=lib push" matches, "stash push" doesn't.
 */
const publishingActions =
  /^(?:push|send-pack|http-push|subtree (?:.* )?push|lfs (?:.* )?push|svn (?:.* )?dcommit|p4 submit)(?: |$)/;

const git: PublishingTool = {
  valueOptions: ["-C", "-c", "--git-dir", "--work-tree", "--namespace", "--config-env", "--exec-path"],
  switches: words(`
    -p -P --paginate --no-pager --bare --no-replace-objects --literal-pathspecs
    --glob-pathspecs --noglob-pathspecs --icase-pathspecs --no-optional-locks --no-lazy-fetch
    --no-advice
  `),
  publishes: (args) => publishingActions.test(args.join(" ")),
};

const npm: PublishingTool = {
  valueOptions: words("--prefix --userconfig --globalconfig --cache --registry --workspace -w --loglevel"),
  switches: words(`
    -g --global --ignore-scripts --offline --prefer-offline --yes -y --silent -s
    --json --color --no-color
  `),
  // Takes abbreviations, so "pub" counts and "pack" doesn't. The empty word is excluded because
  // every string starts with it.
  publishes: ([action = ""]) => action !== "" && "publish".startsWith(action),
};

const pnpm: PublishingTool = {
  valueOptions: ["--filter", "--filter-prod", "--dir", "-C"],
  switches: ["-g", "--global", "--ignore-scripts", "--offline", "-r", "--recursive", "-w", "--workspace-root"],
  publishes: ([first, second]) => (first === "recursive" || first === "r" ? second : first) === "publish",
};

const yarn: PublishingTool = {
  valueOptions: ["--cwd"],
  switches: ["--ignore-scripts", "--offline", "--silent", "-s", "--json"],
  publishes(args) {
    const [first, second] = args[0] === "workspace" ? args.slice(2) : args;
    // Bare "yarn" passes, but "workspace app" with no action behind it counts as publishing.
    if (first === undefined) return args.length > 0;
    return first === "workspaces" || (first === "npm" ? second : first) === "publish";
  },
};

const tools = new Map(Object.entries({ git, npm, pnpm, yarn }));

/** True for a command that publishes, and for one whose global options hide what it does. */
export function requiresPublicationApproval([program = "", ...args]: string[], platform: Platform): boolean {
  const tool = tools.get(executableName(program, platform));
  if (!tool) return false;
  let index = 0;
  while (args[index]?.startsWith("-")) {
    const word = args[index++]!;
    if (word === "--") break;
    // As the last word it passes; with anything behind it, approval is needed.
    if (["--version", "-v", "--help", "-h"].includes(word)) return index < args.length;
    if (tool.switches.includes(word)) continue;

    const [option, attached] = splitOption(word, tool);
    const value = attached ?? args[index++];
    if (!tool.valueOptions.includes(option) || !value || value.startsWith("-")) return true;
    // An alias set here can give "push" another name, which the test of the action would miss.
    if ((option === "-c" || option === "--config-env") && /^alias\./i.test(value)) return true;
  }
  return tool.publishes(args.slice(index));
}

function splitOption(word: string, tool: PublishingTool): [option: string, value?: string] {
  // Git's short form goes first: "-cuser.name=x" must give "-c" and "user.name=x", not split at
  // the "=".
  const [, option, value] = (tool === git && /^(-[Cc])(.+)$/s.exec(word)) || /^([^=]+)=(.*)$/s.exec(word) || [];
  return option === undefined ? [word] : [option, value!];
}
