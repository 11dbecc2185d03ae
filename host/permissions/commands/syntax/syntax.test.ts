import { expect, test } from "vitest";
import type { Platform } from "../../../core/platform.ts";
import { executableMatches } from "./executable-name.ts";
import { extractCommands } from "./extract-commands.ts";
import { parseShell, type ShellKind } from "./parse-shell.ts";

const certain = false;
const uncertain = true;

/** Commands are written as their tokens joined by "·", and joined by " ⏎ " themselves. */
const written = (commands: string[][]) => commands.map((tokens) => tokens.join("·")).join(" ⏎ ");

test.each<[ShellKind, string, string, boolean]>([
  ["literal", "git status", "git·status", certain],
  ["literal", "git status; rm x", "git·status ⏎ rm·x", certain],
  ["literal", "a > b", "a·>·b", uncertain],
  ["posix", "git status && rm -rf build | wc", "git·status ⏎ rm·-rf·build ⏎ wc", certain],
  ["posix", "a & b", "a ⏎ b", uncertain],
  ["posix", "a;;b", "a ⏎ b", uncertain],
  ["posix", "ls;", "ls", uncertain],
  ["posix", "", "", uncertain],
  ["posix", "ls\n", "ls", uncertain],
  ["posix", "ls  ", "ls", certain],
  ["posix", `r\\m '' "a\\"\\b" 'c\\'`, 'rm··a"\\b·c\\', certain],
  ["posix", "echo 'open", "echo·open", uncertain],
  ["posix", "echo '$(rm x)'", "echo·$(rm x)", certain],
  ["posix", 'echo "$(rm ")" x)"', 'rm·)·x ⏎ echo·$(rm ")" x)', uncertain],
  ["posix", "echo `rm x`", "rm·x ⏎ echo·`rm x`", uncertain],
  ["posix", "$(a $(b $(c $(d))))", "c·$(d) ⏎ b·$(c $(d)) ⏎ a·$(b $(c $(d))) ⏎ $(a $(b $(c $(d))))", uncertain],
  ["posix", "echo hi > out.txt 2>&1 &>> log -n", "echo·hi·-n", uncertain],
  ["posix", "py* x", "py*·x", uncertain],
  ["posix", "ls *.md", "ls·*.md", certain],
  ["powershell", "& 'C:\\Tools\\x.exe' -a 'it''s'", "C:\\Tools\\x.exe·-a·it's", certain],
  ["powershell", "r`m x *> log", "rm·x", uncertain],
  ["powershell", "ls 'a\u2019; calc; \u2018b'", "ls·a\u2019; calc; \u2018b", uncertain],
  ["cmd", "@echo it's", "echo·it's", certain],
])("%s: %j", (kind, source, commands, isUncertain) => {
  const result = parseShell(source, kind);
  expect([written(result.commands), result.uncertain]).toEqual([commands, isUncertain]);
});

test.each<[Platform, string[], string, number, boolean]>([
  ["darwin", ["/bin/zsh", "-lc", "git push"], "git·push", 1, certain],
  ["darwin", ["sudo", "-u", "root", "env", "A=1", "--", "rm", "x"], "rm·x", 2, certain],
  ["darwin", ["sudo", "-s"], "sudo·-s", 0, certain],
  ["darwin", ["FOO=1", "git", "push"], "git·push", 0, certain],
  ["darwin", ["FOO=1"], "FOO=1", 0, uncertain],
  ["darwin", ["sh", "-c", "if ! rm x; then ls; fi"], "rm·x ⏎ ls ⏎ fi", 2, uncertain],
  ["darwin", ["bash", "script.sh"], "bash·script.sh", 0, uncertain],
  ["darwin", ["bash", "script.sh", "-c", "ls"], "ls", 1, uncertain],
  ["darwin", ["bash", "-o", "pipefail", "-c", "ls"], "ls", 1, certain],
  ["darwin", ["sh", "-c", "sh -c sh -c sh -c ls"], "sh·-c·ls", 3, uncertain],
  ["win32", ["cmd", "/c", '"del x"'], "del·x", 2, uncertain],
  ["win32", ["CMD.EXE", "/S", "/C", '"del x"'], "del·x", 2, certain],
  ["win32", ["powershell", "-File", "x.ps1"], "powershell·-File·x.ps1", 0, uncertain],
  ["win32", ["time", "12:00"], "time·12:00", 0, certain],
])("%s starts %j", (platform, tokens, commands, wrappers, isUncertain) => {
  const result = extractCommands(tokens, platform);
  expect([written(result.commands), result.wrappers.length, result.uncertain]).toEqual([
    commands,
    wrappers,
    isUncertain,
  ]);
});

test("only a rule that restricts names a family of programs, and a path names one file", () => {
  expect(executableMatches("python", "python3.11", "darwin", true)).toBe(true);
  expect(executableMatches("python", "python3.11", "darwin")).toBe(false);
  expect(executableMatches("python3", "python3.11", "darwin", true)).toBe(false);
  expect(executableMatches("C:\\Tools\\X.EXE", '"c:/tools/x"', "win32")).toBe(true);
  expect(executableMatches("/usr/bin/git", "git", "darwin")).toBe(false);
});
