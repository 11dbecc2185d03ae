/*
 * Runs the detection on whole answers against a real folder, because existing files and links
 * decide the outcome too. The cases cover answers that lead to a write, answers that must not, and
 * long repetitive ones.
 */
import { symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { detectPendingIntentFromAssistant } from "./detect.ts";

const fenced = (language: string, code: string) => `\n\`\`\`${language}\n${code}\n\`\`\`\n`;
const script = fenced("python", "import os");

/**
 * Writes "$/" in an answer as short for the workspace path. The folder holds one existing file and
 * a link to a folder outside it. The write builder returns null, which still yields an intent, and
 * records what it was given.
 */
function detect(answer: string) {
  const workspace = createTestFolder();
  writeFileSync(join(workspace, "taken.py"), "");
  symlinkSync(createTestFolder(), join(workspace, "link"), "junction");
  const buildWrite = vi.fn(() => null);
  const message = { id: "answer", content: answer.replaceAll("$/", `${workspace}/`) };
  return { intent: detectPendingIntentFromAssistant(message, workspace, "turn", buildWrite), buildWrite };
}

// The third row shows a labelled target winning over a path named earlier, and the fourth a block
// chosen by extension although an sh block comes first.
test.each([
  [`I'll save it to $/tool.py.${script}`, "tool.py", "code", "import os"],
  [`我将把脚本保存到 \`$/新 脚本.py\`。${script}`, "新 脚本.py", "code", "import os"],
  [`I will write the rows to $/rows.csv. Target file: $/export.py${script}`, "export.py", "code", "import os"],
  [`Shall I save it as $/a.py?${fenced("sh", "python a.py")}${script}`, "a.py", "code", "import os"],
  [`准备写入 $/site/index.html${fenced("", "<p>hi</p>")}`, "index.html", "html", "<p>hi</p>"],
  ["I will save it to $/tale.txt\n@'\nOnce upon a time\n'@", "tale.txt", "story", "Once upon a time"],
])("%j is a save of %s", (answer, filename, contentKind, content) => {
  const { intent, buildWrite } = detect(answer);
  expect(intent).toMatchObject({ kind: "save_generated_file", filename, contentKind, content });
  const type = contentKind === "html" ? "write-html" : "write-file";
  // The intent keeps the trimmed content, while the write gets a final line break.
  expect(buildWrite).toHaveBeenCalledWith(expect.objectContaining({ type, content: `${content}\n` }));
});

// Most rows keep the script block and a usable offer, so that the named reason alone should stop
// the write.
test.each([
  ["names an existing file", `I'll save it to $/taken.py${script}`],
  ["climbs out of the workspace", `I'll save it to $/../out.py${script}`],
  ["leaves it through a link", `I'll save it to $/link/out.py${script}`],
  ["names a relative path", `I'll save it to tool.py${script}`],
  ["declines", `I won't save anything; I can save it to $/tool.py later.${script}`],
  ["declines in Chinese", `我不会直接保存。我可以保存到 $/tool.py${script}`],
  ["only advises", `You can save this to $/tool.py yourself.${script}`],
  ["reports a save that is done", `I saved it to $/tool.py.${script}`],
  ["holds no block", "A story. I'll save it to $/story.txt"],
  ["holds only a path", `I'll save it to $/tool.py${fenced("", "$/tool.py")}`],
  ["holds a plan", `我将保存到 $/tool.py${fenced("python", "计划 = 1\nimport os")}`],
])("an answer that %s proposes no write", (_, answer) => {
  expect(detect(answer).intent).toBeNull();
});

// The opening sentence passes the check for an offer, so the later patterns have to work through
// 40,000 repetitions as well. A pattern that backtracks over them would stall here.
test.each(["~", "保存到/a", "saving as/"])(
  "an answer that repeats %j without end proposes nothing, at once",
  (words) => {
    expect(detect(`I'll save it now.\n${words.repeat(40_000)}x${script}`).intent).toBe(null);
  },
);
