/*
 * Checks which tool calls wishesOf finds in English and Chinese prompts, in what order and with
 * what arguments.
 */
import { expect, test } from "vitest";
import { wishesOf } from "./wishes.ts";

// The rows with an empty list hold a verb without a usable subject. In "how to run a company" the
// verb does begin a clause, but a command may not start with an article.
test.each([
  ["read README.md", ["read_file README.md"]],
  ["读取README.md并总结", ["read_file README.md"]],
  ["Please run npm run build and then read src/a.ts.", ["run_command npm run build", "read_file src/a.ts"]],
  ["请运行 ls，然后读取 报告.docx", ["run_command ls", "read_file 报告.docx"]],
  ["Run `echo a, b; write c.txt`", ["run_command echo a, b; write c.txt"]],
  ["I read a book about how to run a company", []],
  ["run the tests", []],
  ["运行测试", []],
])("%s", (prompt, wishes) => {
  expect(wishesOf(prompt).map(({ tool, subject }) => `${tool} ${subject}`)).toEqual(wishes);
});

// Only the first wish counts here. Its content ends with a line break, and is a heading with the
// file's name if the prompt gives none.
test.each([
  ["write notes.md: hello, world", "notes.md", "hello, world\n"],
  ["写入 `我的 笔记.md`，内容为：你好，世界", "我的 笔记.md", "你好，世界\n"],
  ["write notes.md", "notes.md", "# notes.md\n"],
])("%s", (prompt, path, content) => {
  expect(wishesOf(prompt)[0]?.input).toEqual({ path, content });
});
