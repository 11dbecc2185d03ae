/*
 * Plays whole conversations with the practice partner through a real thread, from a typed wish
 * over tool calls to the final answer. The follow-up wish is cut out of the partner's own answer,
 * so its suggestions and the parser of wishes have to agree in both languages.
 */
import { expect, test } from "vitest";
import { startThread } from "../../host/permissions/approvals/approvals.fixture.ts";

test("a newcomer's first prompt works as typed, and its answer leads on to an approved task", async () => {
  const thread = await startThread({ files: { "README.md": "# Shop\n\nIt sells tea.\n" } });
  await thread.ask("read README.md, then run ls");
  expect(thread.answer()).toMatch(
    /^`README.md` reads:\n\n```text\n# Shop\n\nIt sells tea.\n```\n\n`ls` printed:\n\n```text\nREADME.md\n```\n\nTo see/,
  );

  // What stands between the backticks is sent back unchanged, as a newcomer would copy it.
  const [, suggested] = /try `(.*)`/.exec(thread.answer()!)!;
  await thread.ask(suggested!);
  // The write waits for approval, so the file must not exist yet.
  expect(thread.file("hello.txt")).toBeNull();
  await thread.approve();
  expect([thread.file("hello.txt"), thread.answer()]).toEqual(["Hello, world\n", "`hello.txt` is written."]);
});

test("a folder without a README is told so, and the next wish is still met", async () => {
  const thread = await startThread({ files: { "a.txt": "" } });
  await thread.ask("read README.md, then run ls");
  expect(thread.answer()).toMatch(/^There is no `README.md`.*`ls` printed:.*a\.txt/s);
});

test("the Chinese wishes lead the same way", async () => {
  const thread = await startThread({ files: { "README.md": "茶" } });
  await thread.ask("读取 README.md，然后运行 ls");
  await thread.ask(/试试 `(.*)`/.exec(thread.answer()!)![1]!);
  await thread.approve();
  expect(thread.file("hello.txt")).toBe("你好，世界\n");
});
