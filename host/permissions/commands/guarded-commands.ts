// Commands that can do lasting harm. They are approved one run at a time and never covered by a grant.

/** One of the programs at the start of the text or of a later command, with or without its path. */
const program = (names: string, rest = "") =>
  new RegExp(
    String.raw`(?:^|[;&|({\n\`"']|\b(?:xargs|env|nohup|exec|command|time)\s)\s*(?:[^\s;&|"']*[\\/])?` +
      String.raw`(?:${names})(?:\.exe|\.com|\.cmd)?(?![\w.-])${rest}`,
    "i",
  );

/** An argument of the same command. */
const argument = (pattern: string) => String.raw`[^;&|\n]*\s(?:${pattern})(?![\w-])`;

const guardedCommands = {
  elevation: program("sudo|su|doas|runas|gsudo"),
  elevatedStart: /\s-verb\s+["']?runas\b/i,
  forcedDeletion: program(
    "rm|rmdir|rd|del|erase|ri|remove-item",
    argument("-[a-z]*[rf][a-z]*|--recursive|--force|/[sfq]"),
  ),
  deletionBySearch: program("find", argument("-delete")),
  discardedWork: program("git", argument(String.raw`clean\s+-[a-z]*f[a-z]*|--hard`)),
  disks: program(String.raw`dd|mkfs(?:\.\w+)?|newfs\w*|fdisk|diskutil|diskpart|format|format-volume|clear-disk`),
  shutdown: program("shutdown|reboot|halt|poweroff|stop-computer|restart-computer"),
  registryAndServices: program(
    "reg|regedit|sc|schtasks|bcdedit|launchctl|systemctl|(?:new|set|stop|remove|restart)-service",
  ),
  downloadedScript: program(
    "curl|wget|iwr|irm|invoke-webrequest|invoke-restmethod",
    String.raw`[^\n]*\|\s*(?:sudo\s+)?(?:\S*/)?(?:(?:ba|z|da|k)?sh|pwsh|powershell|iex|invoke-expression)\b`,
  ),
  push: program("git", argument("push")),
  packagePublishing: program("npm|pnpm|yarn|cargo|poetry|twine|gem", argument("publish|upload|push")),
};

export function commandRequiresApproval(command: string): boolean {
  return Object.values(guardedCommands).some((pattern) => pattern.test(command));
}
