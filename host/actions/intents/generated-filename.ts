/**
 * Finds or makes up the name of a file that a prompt wants written. A name stated in the prompt
 * comes first; failing that, the name is hello with the ending of the detected language, then the
 * stem of a known classic text, then a general stem. The language and classic tables are searched
 * in order, and the first sign that matches wins. A wish for HTML skips the language test and sets
 * the ending to html.
 */
export type PromptLanguage = "py" | "js" | "ts" | "sh";

export interface ClassicSource {
  title: string;
  subtitle: string;
  text: string;
}

const languages: [PromptLanguage, RegExp][] = [
  ["py", /python|py\b|脚本/i],
  ["js", /javascript|node|js\b/i],
  ["ts", /typescript|ts\b/i],
  ["sh", /shell|bash|sh\b/i],
];

const classics: { sign: RegExp; stem: string; source: ClassicSource }[] = [
  {
    sign: /静夜思/,
    stem: "jingyesi-showcase",
    source: { title: "静夜思", subtitle: "李白 · 唐诗", text: "床前明月光，疑是地上霜。\n举头望明月，低头思故乡。" },
  },
  {
    sign: /木兰[辞诗]/,
    stem: "mulan-ci",
    source: {
      title: "木兰辞",
      subtitle: "北朝民歌 · 乐府诗集",
      text: "唧唧复唧唧，木兰当户织。\n不闻机杼声，唯闻女叹息。",
    },
  },
  {
    sign: /滕王阁序/,
    stem: "tengwangge-prose",
    source: { title: "滕王阁序", subtitle: "王勃 · 初唐骈文", text: "豫章故郡，洪都新府。\n星分翼轸，地接衡庐。" },
  },
];

/**
 * The ban on colons keeps out web addresses, which WORD_BREAK leaves whole. A drive letter is cut
 * off by WORD_BREAK before this test, so it does no harm to a Windows path.
 */
const OUTPUT_ENDING = /^[^:]+\.(txt|md|html?|json|csv|tsv|xml|ya?ml|py|[jt]sx?|css|sh|ps1|bat|sql)$/i;
/** Chinese sentences have no blanks, so the words that lead to a name end the word before it too. */
const WORD_BREAK = /[\s"'`“”「」《》，。；：、,;()（）]+|(?:保存|另存|存|写|输出|导出|命名|名)[为到成入]|[a-z]:(?=\\)/i;

export const languageOfPrompt = (prompt: string): PromptLanguage | null =>
  languages.find(([, sign]) => sign.test(prompt))?.[0] ?? null;

export const detectClassicSourceV3 = (prompt: string): ClassicSource | null =>
  classics.find(({ sign }) => sign.test(prompt))?.source ?? null;

/** The last file name in the prompt, with its folders when they are relative. Mentions name inputs, not outputs. */
export function extractPromptOutputFilename(prompt: string): string | null {
  const name = prompt
    .split(WORD_BREAK)
    .map((word) => word.replace(/[.!?！？]+$/, ""))
    .findLast((word) => OUTPUT_ENDING.test(word) && !word.startsWith("@") && !/^node\.js$/i.test(word));
  if (!name) return null;
  // A leading separator marks an absolute path, either a Unix one or a Windows one that lost its
  // drive at the split. Only its last part is kept: \notes\summary.md gives summary.md, while
  // docs/a.md stays whole.
  return /^[\\/]/.test(name) ? name.replace(/.*[\\/]/, "") : name;
}

export function inferGeneratedFilename(prompt: string, wantsHtml: boolean): string {
  const stated = extractPromptOutputFilename(prompt);
  if (stated) return stated;
  const language = wantsHtml ? null : languageOfPrompt(prompt);
  if (language) return `hello.${language}`;
  const stem = classics.find(({ sign }) => sign.test(prompt))?.stem ?? "generated-output";
  return `${stem}.${wantsHtml ? "html" : "txt"}`;
}
