import type { ModelReply, ModelRequest } from "./model-call.ts";
import { wishesOf } from "./wishes.ts";

const texts = {
  en: {
    introduction: [
      "I am the **practice partner** of this checkout: no language model answers here. I only understand a few plain wishes:",
      "- `read README.md`\n- `run ls`\n- `write notes.md: some text`",
      "To work with a model, name a real gateway in `resources/gateway.json`.",
    ].join("\n\n"),
    announce: { read_file: "I'll read", run_command: "I'll run", write_file: "I'll write" },
    missing: (tool: string) => `I would need the tool \`${tool}\` for this, and this request doesn't offer it.`,
    results: "Here is what came back. I am the practice partner, so I only repeat it:",
  },
  zh: {
    introduction: [
      "我是这份代码自带的**练习伙伴**：这里没有语言模型在回答。我只听得懂几种简单的请求：",
      "- `读取 README.md`\n- `运行 ls`\n- `写入 notes.md：一些文字`",
      "要与模型一起工作，请在 `resources/gateway.json` 中填写真实网关的地址。",
    ].join("\n\n"),
    announce: { read_file: "我来读取", run_command: "我来运行", write_file: "我来写入" },
    missing: (tool: string) => `这需要工具 \`${tool}\`，但本次请求没有提供它。`,
    results: "结果如下。我是练习伙伴，只能原样转述：",
  },
};

/** Answers like a model would, without being one: plain wishes become tool calls, their results the answer. */
export function practiceReply({ turns, tools }: ModelRequest): ModelReply {
  const asked = turns.findLastIndex(
    (turn) => turn.kind === "message" && turn.role === "user" && personsText(turn.text),
  );
  const prompt = turns[asked]?.kind === "message" ? personsText(turns[asked].text) : "";
  const since = turns.slice(asked + 1);
  const language = texts[/\p{Script=Han}/u.test(prompt) ? "zh" : "en"];

  const wish = wishesOf(prompt)[since.filter((turn) => turn.kind === "call").length];
  const tool = wish && tools.find(({ name }) => name === wish.tool);
  if (tool) {
    const input = Object.fromEntries(Object.entries(wish.input).filter(([name]) => tool.takes.includes(name)));
    return { text: `${language.announce[wish.tool]} \`${wish.subject}\`.`, toolCalls: [{ name: tool.name, input }] };
  }
  const results = since.flatMap((turn) => (turn.kind === "result" ? [quoted(turn.text)] : []));
  if (results.length > 0) return { text: [language.results, ...results].join("\n\n") };
  return { text: wish ? language.missing(wish.tool) : language.introduction };
}

/** What the person wrote of a user message; the application adds notes and whole messages of its own. */
function personsText(text: string): string {
  const isContext = /^\s*<(?:memory|skill|[a-z]+_[a-z_]+)[\s>]/.test(text);
  return isContext ? "" : (text.split("[system]")[0] ?? "").trim();
}

/** A code block that no line of the text can end. */
function quoted(text: string): string {
  const fence = "`".repeat(Math.max(3, ...(text.match(/`+/g) ?? []).map((run) => run.length + 1)));
  const most = 2_000;
  return `${fence}text\n${text.length > most ? `${text.slice(0, most)}\n…` : text}\n${fence}`;
}
