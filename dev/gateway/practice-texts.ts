/*
 * Holds the partner's sentences in two languages under one interface, so that the code that builds
 * an answer picks a language once and then stays free of wording. An announcement goes out with a
 * tool call, and a report introduces its result once every wish has one.
 */
import type { Wish } from "./wishes.ts";

/**
 * Keyed by the tools a wish can name, so a new tool doesn't compile until both languages have a
 * sentence for it.
 */
type ByTool = Record<Wish["tool"], (subject: string) => string>;

/** What the practice partner says. A subject comes as inline code. */
export interface PracticeTexts {
  /**
   * The whole answer to a prompt in which no wish is found.
   */
  introduction: string;
  announce: ByTool;
  report: ByTool;
  /**
   * For a tool that completed with empty output. A written file is reported before this case is
   * reached.
   */
  silent(subject: string): string;
  notFound(file: string): string;
  /**
   * Ends in a colon in both languages, because the quoted output follows.
   */
  failed(subject: string): string;
  missing(tool: string): string;
  /** Leads on to a step that needs the user's approval. */
  tryWriting: string;
}

export const english: PracticeTexts = {
  introduction: [
    "I am the **practice partner** of this checkout: no language model answers here. I only understand a few plain wishes:",
    "- `read README.md`\n- `run ls`\n- `write hello.txt: Hello, world`, which asks for your approval first",
    "The README tells how to bring a real model.",
  ].join("\n\n"),
  announce: {
    read_file: (file) => `I'll read ${file}.`,
    run_command: (command) => `I'll run ${command}.`,
    write_file: (file) => `I'll write ${file}.`,
  },
  report: {
    read_file: (file) => `${file} reads:`,
    run_command: (command) => `${command} printed:`,
    write_file: (file) => `${file} is written.`,
  },
  silent: (subject) => `${subject} gave no text.`,
  notFound: (file) => `There is no ${file} in this folder.`,
  failed: (subject) => `${subject} didn't work:`,
  missing: (tool) => `I would need the tool ${tool} for this, and this request doesn't offer it.`,
  tryWriting: "To see how you approve a change, try `write hello.txt: Hello, world` next.",
};

/**
 * A single Han character in the prompt selects these, so `读取 README.md` is answered in Chinese
 * despite the Latin file name.
 */
export const chinese: PracticeTexts = {
  introduction: [
    "我是这份代码自带的**练习伙伴**：这里没有语言模型在回答。我只听得懂几种简单的请求：",
    "- `读取 README.md`\n- `运行 ls`\n- `写入 hello.txt：你好，世界`（会先请你批准）",
    "如何接入真实模型，请看 README。",
  ].join("\n\n"),
  announce: {
    read_file: (file) => `我来读取 ${file}。`,
    run_command: (command) => `我来运行 ${command}。`,
    write_file: (file) => `我来写入 ${file}。`,
  },
  report: {
    read_file: (file) => `${file} 的内容：`,
    run_command: (command) => `${command} 的输出：`,
    write_file: (file) => `${file} 已写入。`,
  },
  silent: (subject) => `${subject} 没有给出文字。`,
  notFound: (file) => `这个文件夹里没有 ${file}。`,
  failed: (subject) => `${subject} 没有成功：`,
  missing: (tool) => `这需要工具 ${tool}，但本次请求没有提供它。`,
  tryWriting: "想看看如何批准一次修改，可以接着试试 `写入 hello.txt：你好，世界`。",
};
