// The content of a file that the host writes from the prompt alone.
import { escapeUTF8 as escapeHtmlForMarkup } from "entities";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import { detectClassicSourceV3, languageOfPrompt } from "../intents/generated-filename.ts";

/**
 * The intent's type decides only whether a page is written. Otherwise the language found in the
 * prompt selects a tiny program, and without a known language the file is a note that quotes the
 * prompt.
 */
export function buildLocalGeneratedContent({ type }: Pick<LocalActionIntent, "type">, prompt: string): string {
  if (type === "write-html") return showcasePage(prompt);
  switch (languageOfPrompt(prompt)) {
    case "py":
      // Blanks between the words are optional: `Hello World` and `helloworld` both match.
      return `print("${/hello\s*world/i.test(prompt) ? "hello world" : "hello from Corvanta"}")\n`;
    case "js":
    case "ts":
      return 'console.log("hello world");\n';
    case "sh":
      return '#!/usr/bin/env bash\necho "hello world"\n';
    default:
      return `Generated locally by Corvanta.\n\nTask:\n${prompt}\n\nThis file was created through the local write-file action.`;
  }
}

function showcasePage(prompt: string): string {
  // The fallback replaces all three values together. Its title is the first one in book-title
  // marks, so `写《春晓》` gives `春晓`; blank marks yield an empty string, which `||` turns into the
  // default.
  const { title, subtitle, text } = detectClassicSourceV3(prompt) ?? {
    title: /《([^》]*)》/.exec(prompt)?.[1]?.trim() || "文本展示页面",
    subtitle: "由 Corvanta 根据当前任务自动生成。",
    text: `这是根据当前任务自动生成的文本展示页面草稿。\n\n任务原文：\n${prompt}\n\n你可以继续调整版式、配色与排版。`,
  };
  // Every inserted value is escaped, because a prompt may contain `<` or `&`. Line breaks in the
  // text show only through `pre-wrap` in the style.
  return `<!doctype html>
<html lang="zh-CN">
<head>
  <meta charset="UTF-8">
  <meta name="viewport" content="width=device-width, initial-scale=1">
  <title>${escapeHtmlForMarkup(title)}</title>
  <style>
    body { margin: 0; padding: 48px 16px; background: #f4efe6; color: #2b2622; font-family: "Songti SC", "Noto Serif CJK SC", SimSun, serif; }
    main { max-width: 720px; margin: auto; padding: 40px; border-radius: 16px; background: #fffdf8; }
    header { text-align: center; }
    h2 { font-size: 1rem; color: #7a6a58; }
    section p { line-height: 2; white-space: pre-wrap; }
  </style>
</head>
<body>
  <main>
    <header><h1>${escapeHtmlForMarkup(title)}</h1><p>${escapeHtmlForMarkup(subtitle)}</p></header>
    <section><h2>正文</h2><p>${escapeHtmlForMarkup(text)}</p></section>
    <section><h2>任务说明</h2><p>${escapeHtmlForMarkup(prompt)}</p></section>
  </main>
</body>
</html>
`;
}
