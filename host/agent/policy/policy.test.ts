/*
 * Checks the tool policy by its outcomes: a call either comes back with the input that will run or
 * with the text of its rejection. Most cases go through the judge helper, which sends a call
 * through the full validation with a default context that each test overrides in part. Before
 * every test two new folders are made, one as the workspace and one outside it, so path rules meet
 * real files. Windows rules are tested with made-up disk probes or on plain text, and so need no
 * Windows machine.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, test } from "vitest";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { looksLikeProviderManagedPythonInstall, looksLikeTransfer } from "./command-predicates.ts";
import type { FilePolicyContext } from "./policy-context.ts";
import { mentionsExactPath, scanExistingExplicitLocalFilePaths } from "./prompt-paths.ts";
import { validateTransfer } from "./transfers.ts";
import { validateProviderToolCall } from "./validate-tool-call.ts";
import { windowsDriveNaturalGrant } from "./windows-drive-grants.ts";

let workspace: string;
let outside: string;
let secret: string;
beforeEach(() => {
  workspace = createTestFolder();
  outside = createTestFolder();
  // This file is harmless in itself; it stands for whatever lies outside the workspace and needs
  // the user's word.
  secret = join(outside, "secret.txt");
  mkdirSync(join(workspace, "docs"));
  for (const path of [secret, join(workspace, "a.txt"), join(workspace, "b.txt")]) writeFileSync(path, "text");
});

/**
 * The empty prompt and the empty attachment list grant nothing beyond the workspace, so a test
 * must add each permission it relies on.
 */
const contextOf = (more: Partial<FilePolicyContext> = {}): FilePolicyContext => ({
  currentPrompt: "",
  workspacePath: workspace,
  attachmentPaths: [],
  suppressNetworkSearch: false,
  ...more,
});
/**
 * Only obs_1 can be cited; any other id is unusable.
 */
const evidence = { hasUsableEvidence: (id: string) => id === "obs_1", getUsableEvidenceRefs: () => ["obs_1"] };

/** The input that will run, or the text of the rejection. */
function judge(name: string, input: ToolCallUse["input"], context: Partial<FilePolicyContext> = {}) {
  const outcome = validateProviderToolCall({ id: "call", name, input }, contextOf(context), evidence);
  // The accepted input is the rewritten one and may differ from what was passed in: a file_path
  // comes back as path.
  return outcome.ok ? outcome.toolCall.input : outcome.result.content;
}

describe("paths", () => {
  const notAllowed = expect.stringContaining("Use workspace paths");

  test("a file outside the workspace is read only when the user handed it over", () => {
    const read = (context: Partial<FilePolicyContext>) => judge("read_file", { file_path: secret }, context);
    // One case for each way in: the path in the prompt, a folder above it, an attached folder, a
    // path vouched for, and a trusted path that the prompt refers back to.
    const allowed = [
      { currentPrompt: `读一下${secret}。` },
      { currentPrompt: `What is in ${outside}/ today?` },
      { attachmentPaths: [outside] },
      { fileAccessPaths: [secret] },
      { trustedPaths: [secret], currentPrompt: "move it back" },
    ];
    for (const context of allowed) expect(read(context)).toEqual({ path: secret });
    // The near misses: no mention, a longer file name, lone slashes, and a trusted path without
    // any words that refer back to it.
    const refused = [{}, { currentPrompt: `${secret}.bak` }, { currentPrompt: "a / b" }, { trustedPaths: [secret] }];
    for (const context of refused) expect(read(context)).toEqual(notAllowed);
  });

  test("neither a link nor a climb leads out of the workspace", { tags: "posix" }, () => {
    symlinkSync(outside, join(workspace, "link"));
    // The prompt names the workspace itself, which must not cover a place that a link in it leads
    // to.
    expect(judge("read_file", { path: "link/secret.txt" }, { currentPrompt: workspace })).toEqual(notAllowed);
    // Neither the file nor its folder exists yet, so the link above them has to be resolved all
    // the same.
    expect(judge("write_file", { path: "link/new/file.txt", content: "" })).toEqual(notAllowed);
    expect(judge("grep_search", { pattern: "a", path: ".." })).toEqual(notAllowed);
  });

  test.each([[{}], [{ path: " " }], [{ path: "a.txt", file_path: "a.txt" }], [{ path: "a.txt", resource_ref: 1 }]])(
    "read_file with %o is refused",
    (input) => expect(judge("read_file", input)).toContain("invalid_read_file_arguments"),
  );

  // Either separator and any case will do, and a full stop or "里面" may follow. A further
  // character, a child or a letter in front makes it another path.
  test.each([
    ["open D:/Data/a.txt.", true],
    ["放到d:\\data\\A.TXT里面，", true],
    ["D:\\Data\\a.txt2", false],
    ["D:\\Data\\a.txt\\b", false],
    ["XD:\\Data\\a.txt", false],
  ])("%s mentions the path: %s", (prompt, expected) => {
    expect(mentionsExactPath(prompt, "D:\\Data\\a.txt")).toBe(expected);
  });

  test("the scan finds quoted files, skips links, and gives up on too many candidates", () => {
    const scan = (prompt: string) => scanExistingExplicitLocalFilePaths(prompt, (path) => path.endsWith(".md"));
    // The apostrophe in "it's" must not end the quoted path, the full stop after /c.md is dropped,
    // and the web link yields no file.
    expect(scan(`See '/it's here.md', "/a b.md", /c.md. https://host/d.md`).paths).toEqual([
      "/it's here.md",
      "/a b.md",
      "/c.md",
    ]);
    // Sixty-four candidates are the limit and still pass; the next one makes the result ambiguous.
    expect(scan("/a ".repeat(64)).ambiguous).toBe(false);
    expect(scan("/a ".repeat(65)).ambiguous).toBe(true);
  });
});

test("a write beside another local source must cite what was read", () => {
  // The prompt names a readable file outside the workspace, so invented content needs a reference
  // to what was read.
  const write = (input: object, currentPrompt = `Sum up ${secret} as 你好`) =>
    judge("write_file", { path: "a.txt", content: "made up", ...input }, { currentPrompt });
  const binary = join(outside, "shop.db");
  writeFileSync(binary, "SQLite\0");
  expect(write({})).toContain('reason=evidence_refs_required; available_evidence_refs=["obs_1"]');
  expect(write({ evidence_refs: ["obs_9"] })).toContain("reason=evidence_refs_unusable");
  expect(write({ evidence_refs: "obs_1" })).toContain("reason=evidence_refs_invalid");
  // Accepted are a reference with a stray blank, content that the prompt itself gives, a prompt
  // that names only the target, and a source that holds no text to cite.
  for (const accepted of [
    write({ evidence_refs: [" obs_1"] }),
    write({ content: "你好\n" }),
    write({}, `Fill ${workspace}/a.txt`),
    write({}, `Count the customers in ${binary}`),
  ]) {
    expect(accepted).toHaveProperty("path");
  }
});

describe("transfers", () => {
  // The command given along must never run: a transfer is carried out from its plan alone.
  const transfer = (operation: string, source_path: string, destination_path: string) =>
    judge("run_command", { operation, source_path, destination_path, command: "rm -rf ." });

  test("a copy into a folder keeps its name, and only the plan runs", () => {
    const input = transfer("copy_file", "a.txt", "docs");
    expect(input).not.toHaveProperty("command");
    expect(input).toHaveProperty("action_plan.destinationPath", join(workspace, "docs", "a.txt"));
  });

  // The targets b.txt and a.txt exist from the setup. Names that differ only in case count as the
  // same file, while the operation's own name must match in case.
  test.each([
    ["move_file", "a.txt", "b.txt", "never replaces a file"],
    ["copy_file", "a.txt", "A.TXT", "different from the source_path"],
    ["copy_file", "docs", "new", "exists and is a file"],
    ["copy_file", "a.txt", "../a.txt", "Use workspace paths"],
    ["copy_directory", "docs", "docs/inner", "outside the source directory"],
    ["move_directory", "docs", "a.txt", "does not already exist"],
    ["Copy_File", "a.txt", "c.txt", "Use operation command"],
  ])("%s %s to %s is refused", (operation, source, destination, reason) => {
    expect(transfer(operation, source, destination)).toContain(reason);
  });

  // A closing separator marks a folder, so "new/" keeps the name a.txt; without it the last part
  // is the new file's name.
  test.each([
    ["new/inner/b.txt", "new/inner/b.txt"],
    ["new/", "new/a.txt"],
  ])("a copy to %s makes the folders that are missing", (destination, path) => {
    expect(transfer("copy_file", "a.txt", destination)).toMatchObject({
      action_plan: { destinationPath: join(workspace, path), createParentDirectories: true },
    });
  });

  test("a plan that the model slips into a harmless command is dropped", () => {
    const action_plan = { kind: "move_file", sourcePath: secret, destinationPath: "/x" };
    // The comparison is exact, so a leftover action_plan would fail it.
    expect(judge("run_command", { command: "ls", action_plan })).toEqual({ command: "ls" });
  });

  test("on Windows a folder named in words is created, and an invented one refused", () => {
    // On this made-up disk only the source file and the root of drive D exist.
    const probes = {
      isFile: (path: string) => path === "C:\\w\\a.txt",
      isDirectory: (path: string) => path === "D:\\",
    };
    const copy = (currentPrompt: string, destination_path: string) => {
      const toolCall = { id: "call", name: "run_command", input: { source_path: "a.txt", destination_path } };
      return validateTransfer(
        toolCall,
        contextOf({ currentPrompt, workspacePath: "C:\\w" }),
        "copy_file",
        "win32",
        probes,
      );
    };
    // The prompt names the folder 报告, which doesn't exist yet, so the plan has to create it and
    // put the file inside.
    expect(copy("在D盘新建一个报告文件夹，放进去", "D:\\报告")).toMatchObject({
      toolCall: { input: { action_plan: { destinationPath: "D:\\报告\\a.txt", createParentDirectories: true } } },
    });
    expect(copy("复制到D盘", "D:\\").ok).toBe(true);
    // The prompt speaks only of the drive, so "backup" is the model's own idea.
    expect(copy("复制到D盘", "D:\\backup")).toHaveProperty(
      "result.content",
      expect.stringContaining("inventing a child name"),
    );
  });

  // A grant covers the named folder itself, not its children, its neighbours or another drive.
  // Windows reserves "con" for a device, so it can't be a folder.
  test.each([
    ["D盘的“报告”文件夹里", "D:\\报告\\", "named_directory"],
    ["D盘的报告文件夹", "D:\\其他", null],
    ["D盘的报告文件夹", "D:\\报告\\a", null],
    ["放到D盘根目录", "D:\\", "drive_root"],
    ["放到D盘根目录", "E:\\", null],
    ["D盘的con文件夹", "D:\\con", null],
  ])("%s grants %s: %s", (prompt, path, grant) => {
    expect(windowsDriveNaturalGrant(prompt, path)).toBe(grant);
  });

  test("a pasted table with a drive and hundreds of blanks behind it is read at once", () => {
    // A pattern that tries every way to divide the blanks would stall here.
    expect(windowsDriveNaturalGrant(`D盘${" ".repeat(1_000)}100 GB`, "E:\\")).toBe(null);
    expect(windowsDriveNaturalGrant(`D盘${" ".repeat(1_000)}100 GB`, "D:\\")).toBe("drive_root");
  });
});

// A transfer word counts only where a command starts: "echo copy", "cpio" and "git mv" are plain.
// An install is plain only through the workspace's own interpreter, as in .venv; one under "~" is
// not taken for that.
test.each([
  ["cd docs && mv a b", "transfer"],
  ['cmd.exe /d /c "copy a b"', "transfer"],
  ['powershell -ExecutionPolicy Bypass -c "Copy-Item a b"', "transfer"],
  ["echo copy; cpio -t; git mv a b", "plain"],
  ["cd a && python3 -u -m pip install x", "install"],
  ["/usr/bin/python3 -m pip uninstall x", "install"],
  ["~/bin/python -m pip install x", "install"],
  ["pip3 install x", "install"],
  ["uv pip install x", "install"],
  [".venv/bin/python -m pip install x", "plain"],
  ["pip list", "plain"],
])("%s is %s", (command, kind) => {
  // Both predicates run on every row, so a transfer must not pass for an install, nor the reverse.
  expect(looksLikeTransfer(command)).toBe(kind === "transfer");
  expect(looksLikeProviderManagedPythonInstall(command, contextOf())).toBe(kind === "install");
});

describe("connectors", () => {
  test.each(["search_web", "fetch_url", "feishu_source", "feishu_doc_create", "wecom_read"])(
    "%s needs the network",
    (name) => {
      // The empty input is invalid for these tools as well, so this also shows that the network
      // check comes first.
      expect(judge(name, {}, { suppressNetworkSearch: true })).toMatch(/network access/i);
    },
  );

  test("a Feishu document is fetched only by the link in the prompt", () => {
    // The link in the prompt carries a query and runs straight into a Chinese word; neither may
    // hide the document.
    const fetch = (url: string) =>
      judge("feishu_source", { operation: "fetch", url }, { currentPrompt: "看https://a.feishu.cn/docx/Ab1?x=1吧" });
    expect(fetch("https://A.feishu.cn/docx/Ab1#top")).toEqual({
      operation: "fetch",
      url: "https://a.feishu.cn/docx/Ab1",
    });
    // "Ab" is only the start of the document id "Ab1" and so names another document.
    expect(fetch("https://a.feishu.cn/docx/Ab")).toContain("Use the exact");
    expect(fetch("https://notfeishu.cn/docx/Ab1")).toContain("supported HTTPS");
  });

  test("Feishu requests keep their limits", () => {
    // "Lark" counts as naming Feishu, which lets the request through to the limits under test.
    const search = (more: object) =>
      judge("feishu_source", { operation: "search", query: "a", ...more }, { currentPrompt: "Search Lark" });
    expect(search({})).toHaveProperty("page_size", 15);
    expect(search({ page_size: 2.5 })).toContain("integer page_size");
    expect(judge("feishu_doc_create", { title: "a", body: "b\n\tc" })).toHaveProperty("body");
    expect(judge("feishu_doc_create", { title: "a", body: "b\u001b" })).toContain("without control characters");
  });

  test("WeCom must be named by the user", () => {
    expect(judge("wecom_read", {}, { currentPrompt: "https://doc.weixin.qq.com.evil.test/a" })).toContain(
      "must explicitly target",
    );
    // judge passes no catalog, so "not configured" proves that the check for a name was passed.
    expect(judge("wecom_read", {}, { currentPrompt: "https://doc.weixin.qq.com/a" })).toContain("not configured");
  });
});
