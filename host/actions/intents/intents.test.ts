/*
 * Checks how prompts turn into local actions, image intents, search queries, paths and file names.
 * The first group goes the whole way from prompt to intent to command in a real workspace folder,
 * because the recognizers ask the disk whether paths exist. The other tests call single functions
 * with fixed strings, and where a Windows path has to exist, a function that plays the disk is
 * passed in. Most cases are table rows of a prompt and its expected answer, in Chinese and
 * English.
 */
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { buildLocalGeneratedContent } from "../local/generated-content-text.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { deriveDomainFilters } from "./domain-filters.ts";
import { inferGeneratedFilename } from "./generated-filename.ts";
import { classifyImageAttachmentIntent } from "./image-intent.ts";
import { deriveLocalActionIntent } from "./local-action-intent.ts";
import {
  extractExistingWindowsDirectory,
  extractExplicitWindowsOutputPath,
  extractMentionPathsSafe,
} from "./prompt-paths.ts";
import { deriveSearchQueryV2, deriveSupplementalSearchQuery } from "./search-query.ts";
import { resolveWriteTarget } from "./write-target.ts";

describe("a prompt as a local action", () => {
  /** "~" stands for the workspace, in the prompt and in the answer. */
  function commandFor(prompt: string): string | null {
    // Both files have to exist, since reading and moving check the disk. docs also serves as the
    // existing folder for transfers and scans.
    const workspacePath = folderWith({ "a.md": "", "docs/b.pdf": "" });
    const intent = deriveLocalActionIntent({
      prompt: prompt.replaceAll("~", workspacePath),
      attachments: [],
      workspacePath,
      previousAnswer: "An answer",
    });
    // Putting ~ back keeps the expected commands independent of where the folder lies. A null
    // intent passes through as null.
    return intent && buildLocalActionCommand(intent).command.replaceAll(workspacePath, "~");
  }

  // c.md doesn't exist but has an ending, so it is taken as a new name, while a.md keeps its name
  // in the existing docs. The scan without CSV has no third argument, as it gets no output path.
  test.each([
    ["Please read @a.md.", 'Read-Document "~/a.md"'],
    ["读取 ~/docs/b.pdf", 'Read-Document "~/docs/b.pdf"'],
    ["下载这篇论文的开源代码库 @docs/b.pdf", 'Read-Document "~/docs/b.pdf"'],
    ["fetch https://example.org/a?b=1", 'Fetch-Url "https://example.org/a?b=1"'],
    ["search the web for tide tables site:example.org", 'Search-Web "tide tables"'],
    ["把 @a.md 移动到 @docs", "Create destination folder “~/docs” if needed, then Move “~/a.md” → “~/docs/a.md”"],
    ["copy ~/a.md to ~/c.md", "Create destination folder “~” if needed, then Copy “~/a.md” → “~/c.md”"],
    ["save the previous answer to ~/docs/answer.md", "Write “~/docs/answer.md”"],
    ["write a bash hello world script to ~/docs", "Write “~/docs/hello.sh”"],
    ["扫描 @docs 里的 PDF 简历，包含 CI/CD 关键词", 'Scan-Pdf-Directory "~/docs" "CI/CD"'],
    [
      "scan the PDF resumes in @docs for Docker, as CSV",
      'Scan-Pdf-Directory "~/docs" "Docker" "~/docs/docker-candidates.csv"',
    ],
    [
      "按学校排名前 50 整理 @docs 的简历，导出 csv",
      'Scan-Pdf-Resume-School-Ranking "~/docs" "50" "~/docs/resume-school-ranking-top50.csv"',
    ],
  ])("%s", (prompt, command) => expect(commandFor(prompt)).toBe(command));

  // Near misses of the recognized forms. A relative path without @ isn't picked up, missing.md
  // doesn't exist, newname could be a file or a folder, the web search has no site: operator, and
  // “image size” comes without an image.
  test.each([
    "read a.md",
    "read @a.md and summarize it",
    "read @missing.md",
    "don't move @a.md to @docs",
    "move @a.md to @newname",
    "总结 https://example.org",
    "search the web for tide tables",
    "write a script that scans the PDF resumes in @docs for Docker",
    "/hr-skill scan the PDF resumes in @docs for Docker",
    "不要下载这篇论文的仓库 @docs/b.pdf",
    "image size",
  ])("%j is left to the model", (prompt) => expect(commandFor(prompt)).toBeNull());
});

// An image is attached in every row, so "none" depends on the prompt alone. The name index.html is
// enough to turn its row to none, whereas shot.png isn't a source file.
test.each([
  ["帮我看看这张图片", "vision"],
  ["不要生成图片，描述一下这张照片", "vision"],
  ["describe the address in this photo", "vision"],
  ["把这张图片的背景换成蓝色", "edit"],
  ["make the sky blue", "edit"],
  ["分析这张截图，然后生成一张海报", "none"],
  ["这个文件夹里有哪些文件", "none"],
  ["/wecom-doc 把这张图发送到企业微信", "none"],
  ["", "none"],
  ["Look at this screenshot and fix the layout in src/app.css", "none"],
  ["Explain what is wrong in this screenshot, then fix it", "none"],
  ["Does this screenshot agree with index.html?", "none"],
  ["看看这张截图，修复页面的布局", "none"],
  ["照着这张图实现登录页", "none"],
  ["What does shot.png show?", "vision"],
  ["这张图片的分辨率是多少？", "metadata"],
  ["image size and format", "metadata"],
  ["这张图片的尺寸是多少，帮我放大", "vision"],
])("with an image, %j is %s", (prompt, intent) => expect(classifyImageAttachmentIntent(prompt, true)).toBe(intent));

describe("queries", () => {
  // Command words, the wish to save and mentions fall away, and the quoted words stand alone as
  // the query. The last row comes back unchanged.
  test.each([
    ["请帮我搜索一下 2025 春季新品发布会，整理成摘要保存到 D:\\notes\\summary.md", "2025 春季新品发布会"],
    ['search for the "red kite" @notes.md and save to x', "red kite"],
    ["https://example.org 总结", "https://example.org 总结"],
  ])("%s", (prompt, query) => expect(deriveSearchQueryV2(prompt)).toBe(query));

  test("a vague request searches for the words of its address", () => {
    const url = "https://example.org/news/new-model_release.html";
    // The last part of the address supplies the subject: new-model_release.html gives “new model
    // release”, and 最新 is kept from the request.
    expect(deriveSupplementalSearchQuery(`读取 ${url} 再补充搜索最新信息`, url)).toBe("new model release 最新");
  });

  test("site operators count only as words of their own", () => {
    expect(deriveDomainFilters("foo-site:bar site:https://WWW.A.org/x -site:b.org")).toEqual({
      normalizedQuery: "foo-site:bar",
      allowedDomains: ["a.org"],
      blockedDomains: ["b.org"],
    });
  });
});

describe("paths", () => {
  test("mentions lose the words around them", () => {
    // Three shapes of mention: quoted with a blank inside, relative, and a folder with Chinese
    // words stuck to it. Only the relative one is joined to the workspace.
    const prompt = '@"D:\\My Docs\\report.pdf" 然后 @docs\\guide.md，@D:\\data\\目录下的文件：a.pdf';
    expect(extractMentionPathsSafe(prompt, "/w")).toEqual([
      "D:\\My Docs\\report.pdf",
      join("/w/docs/guide.md"),
      "D:\\data\\",
    ]);
  });

  test("the disk tells where a Windows path with blanks ends", () => {
    const exists = (path: string) => ["D:\\", "D:\\My Files", "D:\\My Files\\报告"].includes(path);
    // undefined keeps the default end, the whole prompt. Candidates shrink from the right, so
    // D:\My Files\报告 is met before D:\My Files.
    expect(extractExistingWindowsDirectory("把 D:\\My Files\\报告 整理一下", undefined, exists)).toBe(
      "D:\\My Files\\报告",
    );
    // The path starts at the last drive before the file name, which skips C:\a, and b.txt finds
    // B.txt because case doesn't count.
    expect(extractExplicitWindowsOutputPath("从 C:\\a 到 D:\\My Files\\B.txt", "b.txt", exists)?.path).toBe(
      "D:\\My Files\\B.txt",
    );
    // D:\gone isn't among the existing folders, so the path is refused although its name matches.
    expect(extractExplicitWindowsOutputPath("D:\\gone\\b.txt", "b.txt", exists)).toBeNull();
  });

  // gz passes as a file ending but the 2 of notes.2 doesn't, so that path is a folder and gets the
  // default name. A prompt that names no output gives null even with a workspace.
  test.each([
    [["D:\\out\\archive.tar.gz"], "", { destinationDirectory: "D:\\out", filename: "archive.tar.gz" }],
    [["D:\\out\\notes.2"], "", { destinationDirectory: "D:\\out\\notes.2", filename: "generated-output.txt" }],
    [[], "保存为总结.md", { destinationDirectory: "/w", filename: "总结.md" }],
    [[], "write something", null],
  ])("the write target of %j and %j", (tokens, prompt, target) => {
    expect(resolveWriteTarget(tokens, null, "/w/", prompt, false)).toEqual(target);
  });

  test("a page is named and filled from the prompt, which can't put markup into it", () => {
    // A page ignores the word python, and 静夜思 gives the stem.
    expect(inferGeneratedFilename("写一个 python 静夜思展示页", true)).toBe("jingyesi-showcase.html");
    const page = buildLocalGeneratedContent({ type: "write-html" }, "《春晓》<script>");
    expect(page).toContain("<title>春晓</title>");
    expect(page).not.toContain("<script>");
  });
});
