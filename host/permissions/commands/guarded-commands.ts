// Commands that can do lasting harm. They are approved one run at a time and never covered by a grant.
import { hostPlatform, type Platform } from "../../core/platform.ts";
import { executableName } from "./syntax/executable-name.ts";
import { shells } from "./syntax/inline-scripts.ts";
import { startedCommands } from "./syntax/started-commands.ts";

/** Without `argument` the program is guarded whatever it is told to do. */
const guards: { programs: string; argument?: RegExp }[] = [
  { programs: "sudo su doas runas gsudo" },
  { programs: "start-process saps start", argument: /^runas$/i },
  { programs: "rm rmdir rd del erase ri remove-item", argument: /^(?:-[a-z]*[rf]|--recursive|--force|\/[sfq]$)/i },
  { programs: "find", argument: /^-delete$/ },
  { programs: "dd mkfs newfs_apfs newfs_hfs fdisk diskutil diskpart format format-volume clear-disk" },
  { programs: "shutdown reboot halt poweroff stop-computer restart-computer" },
  { programs: "reg regedit sc schtasks bcdedit launchctl systemctl" },
  { programs: "new-service set-service stop-service remove-service restart-service" },
  { programs: "git", argument: /^(?:push|clean|--hard)$/ },
  { programs: "npm pnpm yarn cargo poetry twine gem", argument: /^(?:publish|upload|push)$/ },
];

const downloaders = ["curl", "wget", "iwr", "irm", "invoke-webrequest", "invoke-restmethod"];
/**
 * The shells come from the keys of the shared table, so a shell added there counts as an
 * interpreter here too.
 */
const interpreters = [...shells.keys(), "iex", "invoke-expression"];

export function commandRequiresApproval(command: string, platform: Platform = hostPlatform()): boolean {
  const started = startedCommands(command, platform);
  // Stays parallel to `started`: the guards below look up a command's name by its index, so
  // neither list may be filtered or sorted alone.
  const names = started.map(([program = ""]) => executableName(program, platform));

  // True once each of the two lists has a name among the started programs. With the names curl and
  // sh both lists match; with curl alone the second doesn't. Neither order nor a pipe between them
  // is looked at.
  const runsDownload = [downloaders, interpreters].every((programs) => programs.some((name) => names.includes(name)));
  return (
    runsDownload ||
    guards.some(({ programs, argument }) => {
      const guarded = programs.split(" ");
      // Program and argument must match within the same command. The argument can be any of its
      // tokens, so `git -C x push` is caught like `git push`, while a guard without a pattern
      // needs the name alone.
      return started.some(
        (tokens, index) =>
          guarded.includes(names[index]!) && (!argument || tokens.some((token) => argument.test(token))),
      );
    })
  );
}
